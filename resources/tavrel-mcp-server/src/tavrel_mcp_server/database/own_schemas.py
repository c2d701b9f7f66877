"""Where the tables of the database and of its extensions are, in place of the user's."""

OWN_SCHEMAS = "('pg_catalog', 'information_schema', 'pg_toast', 'ag_catalog', 'ontology_graph')"

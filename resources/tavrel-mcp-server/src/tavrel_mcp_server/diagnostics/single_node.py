"""What the tools on distributed data answer on a database of one node."""

ANSWER = "single node: this database keeps all data on one node, so there are no segments, no skew and no distribution keys."

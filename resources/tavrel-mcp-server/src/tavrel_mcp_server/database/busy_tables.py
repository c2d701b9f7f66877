"""Tables that another session rebuilds: whoever asks for their size, or for what is computed in them, waits until that is done."""

BUSY = """
locked AS (SELECT relation FROM pg_locks WHERE mode = 'AccessExclusiveLock' AND relation IS NOT NULL
  AND database = (SELECT oid FROM pg_database WHERE datname = current_database())),
busy AS (SELECT relation AS id FROM locked UNION SELECT indrelid FROM pg_index JOIN locked ON relation = indexrelid)
"""

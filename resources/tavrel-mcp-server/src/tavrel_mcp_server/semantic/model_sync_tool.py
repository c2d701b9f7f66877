"""Carries semantic models between the YAML files of a database and its table `semantic.views`."""

from ..call_context import CallContext
from ..database.connections import is_stopped
from ..tool_registry import TEXT, WRITES, ToolError, tool
from .model_files import model_folder
from .model_pull import pull_models
from .model_push import push_models


@tool("在 YAML 语义模型文件与 semantic.views 之间同步", WRITES, direction={**TEXT, "enum": ["push", "pull"]})
def sync_semantic_models(context: CallContext, direction: str = "push") -> dict:
    if direction not in ("push", "pull"):
        raise ToolError("direction must be push or pull")
    folder = model_folder(context.data_source(), context.database_argument)
    if direction == "pull":
        return {"folder": str(folder), "synced": pull_models(context, folder)}
    # It stays when the server ends meanwhile. Then the app's pages know that the database has only some of the models.
    mark = folder / ".syncing"
    if folder.is_dir():
        mark.touch()
    synced = push_models(context, folder)
    if not is_stopped():
        mark.unlink(missing_ok=True)
    return {"folder": str(folder), "synced": synced}

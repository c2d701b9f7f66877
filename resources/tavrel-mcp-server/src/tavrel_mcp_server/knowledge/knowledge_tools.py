"""Tools that keep and search knowledge bases; none needs a database connection."""

import json
import os
from pathlib import Path

from ..call_context import CallContext
from ..tool_registry import INTEGER, NAME_OF_IT, TEXT, TEXTS, WRITES, ToolError, tool
from . import documents, knowledge_store as knowledge
from .decoding import decode
from .html_text import html_to_text
from .official_base import seed_official
from .searching import search
from .splitting import repeat_column_names
from .web_pages import fetch_page

LARGEST_FILE = 10 * 1024 * 1024
# Also where all their bytes are letters, only their programs can read them.
DOCUMENT_MARKS = (b"%PDF-", b"{\\rtf")
# Pages that a browser or Word saved with their pictures write letters and line ends in figures.
PACKED_PAGES = (".mht", ".mhtml")
DONE = {"success": True}
# Set by the app for its own pages, which also search without a data source; an agent sees what its session may.
SEES_ALL = "TAVREL_KB_SEES_ALL"


def _open(context: CallContext, forgets: bool = False):
    with knowledge.open_knowledge(context.folder) as store:
        knowledge.renew_index(store)
        seed_official(store)
    return knowledge.open_knowledge(context.folder, forgets)


def _sight(context: CallContext) -> tuple[bool, str | None]:
    return SEES_ALL in os.environ and not context.data_source_id, context.data_source_id


@tool("列出知识库")
def kb_list_bases(context: CallContext) -> list:
    with _open(context) as store:
        return knowledge.list_bases(store, _sight(context))


@tool(
    "新建知识库，一个主题一个库；只有当前数据源的会话能看到它，其他数据源也适用时用 kb_set_base_datasource_keys 设置",
    WRITES,
    name=TEXT,
    description=TEXT,
)
def kb_create_base(context: CallContext, name: str, description: str = "") -> dict:
    if not name.strip():
        raise ToolError("知识库名称不能为空")
    # What is agreed on in a chat about one database need not hold for another, which may be another customer's.
    keys = [context.data_source_id] if context.data_source_id else []
    with _open(context) as store:
        base_id = knowledge.add_base(store, name.strip(), description.strip())
        _bind(store, base_id, keys)
    return {"base_id": base_id, **({"datasource_keys": keys} if keys else {})}


def _bind(store, base_id: str, keys: list[str]) -> None:
    stored = json.dumps([str(key) for key in keys], ensure_ascii=False)
    store.execute("UPDATE bases SET datasource_keys = ? WHERE id = ?", (stored, base_id))


def _require_name(store, table: str, column: str, item_id: str, name: str) -> None:
    known = store.execute(f"SELECT {column} FROM {table} WHERE id = ?", (item_id,)).fetchone()[0]
    if name.strip() not in ("", known.strip()):
        raise ToolError(f"{item_id} 的名称是「{known}」，不是「{name}」。没有删除任何内容。")


@tool("删除知识库", WRITES, base_id=TEXT, name=NAME_OF_IT)
def kb_delete_base(context: CallContext, base_id: str, name: str = "") -> dict:
    with _open(context, forgets=True) as store:
        knowledge.require_own_base(store, base_id)
        _require_name(store, "bases", "name", base_id, name)
        knowledge.delete_base(store, base_id)
    return DONE


@tool("设置知识库绑定的数据源，空列表表示全局可见", WRITES, base_id=TEXT, datasource_keys=TEXTS)
def kb_set_base_datasource_keys(context: CallContext, base_id: str, datasource_keys: list[str]) -> dict:
    with _open(context) as store:
        knowledge.require_own_base(store, base_id)
        _bind(store, base_id, datasource_keys)
    return DONE


@tool("列出知识库中的文档", base_id=TEXT)
def kb_list_documents(context: CallContext, base_id: str) -> list:
    with _open(context) as store:
        rows = store.execute(
            "SELECT d.id, d.title, d.source, d.doc_kind, d.tags, d.status, d.verified_at, count(c.id) AS chunks"
            " FROM documents d JOIN bases b ON b.id = d.base_id LEFT JOIN chunks c ON c.document_id = d.id"
            f" WHERE d.base_id = ? AND {knowledge.VISIBLE} GROUP BY d.id ORDER BY d.position",
            (base_id, *_sight(context)),
        )
        return [dict(row) for row in rows]


@tool("列出文档的分段", document_id=TEXT)
def kb_list_chunks(context: CallContext, document_id: str) -> list:
    with _open(context) as store:
        rows = store.execute(
            "SELECT c.id, c.seq, c.heading_path, c.status, c.content FROM chunks c JOIN documents d ON d.id = c.document_id"
            f" JOIN bases b ON b.id = d.base_id WHERE d.id = ? AND {knowledge.VISIBLE} ORDER BY c.seq",
            (document_id, *_sight(context)),
        )
        return [dict(row) for row in rows]


@tool("添加文档，内容按标题分段；包含凭据的内容会被拒绝", WRITES, base_id=TEXT, title=TEXT, content=TEXT, source=TEXT, tags=TEXTS)
def kb_add_document(
    context: CallContext, base_id: str, title: str, content: str, source: str = "", tags: list[str] | None = None
) -> dict:
    with _open(context) as store:
        knowledge.require_own_base(store, base_id)
        return documents.add_text(store, base_id, documents.safe_title(title, "未命名文档"), content, source, tags)


def _read_file(path: Path) -> str:
    try:
        if path.stat().st_size > LARGEST_FILE:
            raise ToolError("文件超过 10 MB")
        content = path.read_bytes()
    except FileNotFoundError:
        raise ToolError("没有找到该文件，请检查路径是否完整") from None
    except OSError as error:
        raise ToolError(f"文件无法读取：{error.strerror}") from None
    kind = path.suffix.lower()
    text = None if content.startswith(DOCUMENT_MARKS) or kind in PACKED_PAGES else decode(content)
    if text is None:
        raise ToolError("只支持文本文件（Markdown、TXT、HTML、CSV 等）；PDF、Word、Excel 文件请先另存为其中一种")
    if kind in (".csv", ".tsv"):
        # Here its lines are still those of the file.
        documents.refuse_secrets(text)
        return repeat_column_names(text)
    return html_to_text(text)[1] if kind in (".html", ".htm") else text


@tool("从本地文本文件添加文档", WRITES, base_id=TEXT, path=TEXT, title=TEXT, source=TEXT, tags=TEXTS)
def kb_add_document_from_file(
    context: CallContext, base_id: str, path: str, title: str = "", source: str = "", tags: list[str] | None = None
) -> dict:
    file = Path(path).expanduser().absolute()
    text = _read_file(file)
    with _open(context) as store:
        knowledge.require_own_base(store, base_id)
        if source in ("", path, str(file)):
            return documents.add_source(store, base_id, str(file), "file", text, title, file.name, tags)
        # One source may have several files of one name.
        return documents.add_document(store, base_id, documents.safe_title(title, file.name), text, source, tags, "file")


@tool("抓取网页并添加为文档", WRITES, base_id=TEXT, url=TEXT, title=TEXT, tags=TEXTS)
def kb_add_document_from_url(
    context: CallContext, base_id: str, url: str, title: str = "", tags: list[str] | None = None
) -> dict:
    with _open(context) as store:
        knowledge.require_own_base(store, base_id)
    page_title, text, led_to = fetch_page(url)
    with _open(context) as store:
        knowledge.require_own_base(store, base_id)
        return documents.add_source(store, base_id, url, "url", text, title, documents.safe_title(page_title, url), tags, led_to)


@tool("重新抓取网页文档并替换分段", WRITES, document_id=TEXT)
def kb_refetch_document(context: CallContext, document_id: str) -> dict:
    with _open(context) as store:
        document = documents.require_document(store, document_id)
        knowledge.require_own_base(store, document["base_id"])
    if document["doc_kind"] != "url":
        raise ToolError("该文档不是网页文档")
    _, text, led_to = fetch_page(document["source"])
    with _open(context) as store:
        return documents.replace_content(store, documents.require_document(store, document_id), text, led_to)


@tool("删除文档", WRITES, document_id=TEXT, title=NAME_OF_IT)
def kb_delete_document(context: CallContext, document_id: str, title: str = "") -> dict:
    with _open(context, forgets=True) as store:
        knowledge.require_own_base(store, documents.require_document(store, document_id)["base_id"])
        _require_name(store, "documents", "title", document_id, title)
        documents.delete_document(store, document_id)
    return DONE


@tool("停用或启用单个分段", WRITES, chunk_id=TEXT, status={"type": "string", "enum": ["active", "disabled"]})
def kb_set_chunk_status(context: CallContext, chunk_id: str, status: str) -> dict:
    if status not in ("active", "disabled"):
        raise ToolError("status must be active or disabled")
    with _open(context) as store:
        base = store.execute(
            "SELECT d.base_id FROM chunks c JOIN documents d ON d.id = c.document_id WHERE c.id = ?", (chunk_id,)
        ).fetchone()
        if base is None:
            raise ToolError("分段不存在")
        knowledge.require_own_base(store, base["base_id"])
        store.execute("UPDATE chunks SET status = ? WHERE id = ?", (status, chunk_id))
    return DONE


@tool("检索知识库，返回段落、来源和得分", query=TEXT, limit=INTEGER, base_id=TEXT)
def kb_search(context: CallContext, query: str, limit: int = 8, base_id: str | None = None) -> dict:
    with _open(context) as store:
        return search(store, query, max(1, min(int(limit), 50)), base_id or None, _sight(context))


@tool("重新同步内置产品知识库", WRITES)
def kb_seed_official(context: CallContext) -> dict:
    with knowledge.open_knowledge(context.folder) as store:
        count = seed_official(store, force=True)
    if count is None:
        raise ToolError("没有找到内置产品知识")
    return {"documents": count}

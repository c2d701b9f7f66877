"""Fetches a web page as plain text."""

import http.client
import re
import string
import time
import urllib.error
import urllib.parse
import urllib.request
import zlib

from ..tool_registry import ToolError
from .decoding import decode
from .html_text import html_to_text

LARGEST_BYTES = 5 * 1024 * 1024
SECONDS = 30
PASSWORD_FIELD = re.compile(r"<input\b[^<>]*\btype\s*=\s*[\"']?password\b", re.IGNORECASE)
ASKS_PASSWORD = "which asks for a password"


class _OnlyWeb(urllib.request.HTTPRedirectHandler):
    def redirect_request(self, request, file, code, message, headers, new_address):
        _check_address(new_address)
        return super().redirect_request(request, file, code, message, headers, new_address)


def _check_address(address: str) -> None:
    if not re.match(r"https?://[^/\s]", address, re.IGNORECASE):
        raise ToolError("Only http and https addresses can be fetched.")


def _write_in_ascii(address: str) -> str:
    """As browsers send it: people copy addresses with Chinese names and words in them."""
    host = re.match(r"https?://([^/?#:]*)", address, re.IGNORECASE)
    if host and not host[1].isascii():
        address = address.replace(host[1], host[1].encode("idna").decode(), 1)
    return urllib.parse.quote(address, safe=string.punctuation)


def _page_of(address: urllib.parse.SplitResult) -> tuple[str, str, str]:
    return (address.hostname or "").removeprefix("www."), address.path.strip("/"), address.query


def fetch_page(address: str) -> tuple[str, str, str]:
    """Its title, its text, and what may make it another page than the one that was asked for."""
    _check_address(address)
    headers = {"User-Agent": "tavrel-mcp-server", "Accept": "text/html,text/*;q=0.9"}
    started = time.monotonic()
    content = b""
    try:
        request = urllib.request.Request(_write_in_ascii(address), headers=headers)
        with urllib.request.build_opener(_OnlyWeb()).open(request, timeout=SECONDS) as answer:
            kind = answer.headers.get_content_type()
            if not (kind.startswith("text/") or kind in ("application/json", "application/xhtml+xml")):
                raise ToolError(f"The address gives {kind}, not text.")
            while piece := answer.read1(65536):
                content += piece
                if len(content) > LARGEST_BYTES:
                    raise ToolError("The page is larger than 5 MB.")
                if time.monotonic() - started > SECONDS:
                    raise ToolError(f"The page took longer than {SECONDS} seconds.")
            if answer.length:
                # Half a page would take the place of what was stored of it before.
                raise ToolError("The page came only in part. Try again.")
            if answer.headers.get("Content-Encoding") == "gzip":
                # Nobody asked for that, but some stores keep their pages so.
                unpacker = zlib.decompressobj(16 + zlib.MAX_WBITS)
                content = unpacker.decompress(content, LARGEST_BYTES)
                if unpacker.unconsumed_tail:
                    raise ToolError("The page is larger than 5 MB.")
            charset = answer.headers.get_content_charset()
            asked, found = (urllib.parse.urlsplit(each) for each in (request.full_url, answer.geturl()))
            led_to = f"{found.scheme}://{found.netloc}{found.path}" if _page_of(found) != _page_of(asked) else ""
    except urllib.error.HTTPError as error:
        raise ToolError(f"The address answered {error.code} {error.reason}.") from None
    except (OSError, ValueError, http.client.HTTPException, zlib.error) as error:
        raise ToolError(f"The address can't be fetched: {error}") from None
    text = decode(content, charset)
    if text is None:
        # Browsers pass over these as well.
        text = decode(content.replace(b"\0", b""), charset)
    if text is None:
        raise ToolError("The address gives no text that can be read.")
    if not led_to and PASSWORD_FIELD.search(text):
        # Many sites ask for a sign-in at the very address.
        led_to = ASKS_PASSWORD
    # Texts and tables often lie behind an address that leads to the newest.
    return (*html_to_text(text), led_to) if "html" in kind else ("", text, "")

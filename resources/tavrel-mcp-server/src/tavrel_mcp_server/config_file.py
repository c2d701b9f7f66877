"""The connections and settings that the app hands over in one encrypted file."""

import hashlib
import json
import os
import threading
from dataclasses import dataclass, field
from pathlib import Path
from typing import Iterable

from cryptography.exceptions import InvalidTag
from cryptography.hazmat.primitives.ciphers.aead import AESGCM

from .machine_id import machine_id
from .tool_registry import ToolError

# The app encrypts with the same text.
KEY_SALT = "lumet-warehouse-key"
NONCE_LENGTH = 12


@dataclass(frozen=True)
class DataSource:
    id: str
    name: str
    host: str
    port: int
    user: str
    password: str = field(repr=False)
    database: str
    region: str
    model_folder: str

    @property
    def mark(self) -> str:
        """Another one once the data source leads elsewhere. It tells nobody where."""
        place = json.dumps([self.host, self.port, self.user, self.database])
        return hashlib.sha256(place.encode()).hexdigest()[:16]


def clear_name(source: DataSource, sources: Iterable[DataSource]) -> str:
    """With its address where others have the same name: nobody knows them by their ids."""
    if all(other.id == source.id or other.name != source.name for other in sources):
        return source.name
    return f"{source.name} ({source.user}@{source.host}:{source.port}/{source.database})"


@dataclass(frozen=True)
class Config:
    data_sources: tuple[DataSource, ...]
    query_timeout: float
    default_limit: int


def _read_config(path: str) -> Config:
    with open(path, "rb") as file:
        sealed = file.read()
    key = hashlib.sha256((machine_id() + KEY_SALT).encode()).digest()
    stored = json.loads(AESGCM(key).decrypt(sealed[:NONCE_LENGTH], sealed[NONCE_LENGTH:], None))
    return Config(
        data_sources=tuple(
            DataSource(
                id=str(source["data_source_id"]),
                name=source.get("name") or "",
                host=source.get("host") or "",
                port=int(source.get("port") or 5432),
                user=source.get("user") or "",
                password=source.get("password") or "",
                database=source.get("database") or "",
                region=source.get("region_id") or "",
                model_folder=source.get("model_folder") or "",
            )
            for source in stored.get("data_sources") or []
        ),
        query_timeout=float(stored.get("query_timeout") or 180),
        default_limit=int(stored.get("default_limit") or 10000),
    )


class ConfigFile:
    """Gives the settings of now: the app rewrites the file while this server runs."""

    def __init__(self, path: str | None):
        self.path = path
        self._lock = threading.Lock()
        self._stamp: tuple[int, int, int] | None = None
        self._config: Config | None = None

    @property
    def folder(self) -> Path:
        return Path(self.path).parent if self.path else Path.home() / ".lumet-dadud"

    def read(self) -> Config:
        if not self.path:
            raise ToolError("数据源未配置：没有设置 TAVREL_CONFIG_FILE。")
        with self._lock:
            try:
                status = os.stat(self.path)
                stamp = (status.st_mtime_ns, status.st_size, status.st_ino)
                if self._config is None or stamp != self._stamp:
                    self._config = _read_config(self.path)
                    self._stamp = stamp
            except InvalidTag:
                raise ToolError("The configuration file was written on another machine; save a data source again.") from None
            except (OSError, ValueError, KeyError) as error:
                raise ToolError(f"The configuration file can't be read: {error}") from None
            return self._config

"""The identifier of this machine; the app derives the same one for the same key."""

import os
import re
import subprocess
import sys


def _command_output(command: list[str]) -> str:
    return subprocess.run(command, capture_output=True, check=True).stdout.decode("utf-8", "replace")


def machine_id() -> str:
    try:
        if sys.platform == "darwin":
            found = re.search(r'"IOPlatformUUID"\s*=\s*"([^"]*)"', _command_output(["ioreg", "-rd1", "-c", "IOPlatformExpertDevice"]))
            return found[1] if found else "unknown"
        if sys.platform == "win32":
            key = r"HKEY_LOCAL_MACHINE\SOFTWARE\Microsoft\Cryptography"
            found = re.search(
                r"[0-9a-fA-F]{8}(?:-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}",
                _command_output(["reg", "query", key, "/v", "MachineGuid"]),
            )
            return found[0] if found else "unknown"
    except (OSError, subprocess.CalledProcessError):
        return _fallback()
    for path in ("/etc/machine-id", "/var/lib/dbus/machine-id"):
        try:
            with open(path, encoding="utf-8") as file:
                return file.read().strip()
        except OSError:
            continue
    return _fallback()


def _fallback() -> str:
    return f"{os.environ.get('USER', 'unknown')}:{os.path.expanduser('~')}"

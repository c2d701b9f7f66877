from dataclasses import dataclass
from typing import Optional

@dataclass
class User:
    id: int
    name: str
    email: Optional[str] = None

def find_user(user_id: int) -> Optional[User]:
    """Looks a user up by id."""
    # There are two of them.
    users = {
        1: User(1, "Ada", "ada@example.com"),
        2: User(2, "Grace"),
    }
    return users.get(user_id)

"""Trains a classifier on the customers, and says how good it is."""

import logging
from typing import Any

import numpy as np
import pandas as pd
from sklearn.ensemble import GradientBoostingClassifier, RandomForestClassifier
from sklearn.model_selection import cross_val_score
from sklearn.preprocessing import LabelEncoder, StandardScaler

logger = logging.getLogger(__name__)


class ChurnPipeline:
    """From a file of customers to a model of who will leave."""

    def __init__(self, random_state: int = 42) -> None:
        self.random_state = random_state
        self.scaler = StandardScaler()
        self.encoder = LabelEncoder()
        self.model: Any = None

    def load(self, path: str) -> pd.DataFrame:
        """Reads the customers from a CSV file."""
        data = pd.read_csv(path)
        if data.empty:
            raise ValueError(f"There are no customers in {path}")
        logger.info("Loaded %d customers", len(data))
        return data

    def preprocess(
        self,
        data: pd.DataFrame,
        target: str,
    ) -> tuple[np.ndarray, np.ndarray]:
        """Makes numbers of everything, without gaps."""
        features = data.drop(columns=[target])

        # A gap gets what is usual in its column.
        numeric = features.select_dtypes(include=[np.number]).columns
        features[numeric] = features[numeric].fillna(features[numeric].median())

        # Words become columns of zeros and ones.
        features = pd.get_dummies(features)

        logger.info("Made %d columns", features.shape[1])

        # The target becomes numbers from zero on.
        labels = self.encoder.fit_transform(data[target])

        # No column weighs more than another.
        scaled = self.scaler.fit_transform(features)

        return scaled, labels

    def train(
        self,
        features: np.ndarray,
        labels: np.ndarray,
        model_name: str = "random_forest",
    ) -> dict[str, float]:
        """Trains the model of the given name, and measures it five times."""
        if model_name == "random_forest":
            self.model = RandomForestClassifier(
                n_estimators=200,
                max_depth=12,
                random_state=self.random_state,
            )
        elif model_name == "gradient_boosting":
            self.model = GradientBoostingClassifier(
                n_estimators=150,
                learning_rate=0.05,
                random_state=self.random_state,
            )
        else:
            raise ValueError(f"There is no model {model_name}")

        scores = cross_val_score(
            self.model,
            features,
            labels,
            cv=5,
        )
        logger.info("Accuracy: %.3f (+/- %.3f)", scores.mean(), scores.std())

        # What is used later learns from all of them.
        self.model.fit(features, labels)
        return {
            "mean": scores.mean(),
            "std": scores.std(),
        }

const MOST_TEXTS = 80

/** The last texts that an agent has said in its work. */
export const addToLog = (log: string[], text: string): string[] => [...log, text].slice(-MOST_TEXTS)

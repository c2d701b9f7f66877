/**
 * Resolves to a sentence for the user, or to undefined where there is nothing to report.
 */
export function findNetworkProblem(env?: NodeJS.ProcessEnv): Promise<string | undefined>

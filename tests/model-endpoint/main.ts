/*
 * Runs the scripted model by hand, on the port from the first argument or 4010.
 */
import { startModelEndpoint } from './model-endpoint'
import { trialAnswer } from './trial-script'

const port = Number(process.argv[2] ?? 4010)
const endpoint = await startModelEndpoint({ port, fallback: trialAnswer })
console.log(`Scripted model at ${endpoint.url} (model "scripted-model", any key)`)

// What a trial needs beside the app: a model that follows a script, and a shop's database. Ends with its parent.
import { startModelEndpoint } from '../model-endpoint/model-endpoint'
import { startShopDatabase } from '../warehouse/shop-database.mjs'
import { shopAnalyst } from './shop-analyst'

process.on('disconnect', () => process.exit(0))
// Ctrl+C in the terminal reaches the whole group; the app still needs them while it ends.
process.on('SIGINT', () => {})

const [model, shop] = await Promise.all([
  startModelEndpoint({ models: ['scripted-trial-model'], fallback: shopAnalyst }),
  startShopDatabase(),
])
process.send?.({ modelUrl: model.url, databasePort: shop.port })

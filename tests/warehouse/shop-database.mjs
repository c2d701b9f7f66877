// A small shop's database, real PostgreSQL with the graph extension, on a loopback port. Run by itself it
// prints its address and stays: node tests/warehouse/shop-database.mjs [port]
import { PGlite } from '@electric-sql/pglite'
import { age } from '@electric-sql/pglite-age'
import { PGLiteSocketServer } from '@electric-sql/pglite-socket'

const TABLES = `
CREATE TABLE customers (
  id integer PRIMARY KEY, name text NOT NULL, city text NOT NULL, joined date NOT NULL);
CREATE TABLE products (
  id integer PRIMARY KEY, name text NOT NULL, category text NOT NULL, price numeric(10, 2) NOT NULL);
CREATE TABLE orders (
  id integer PRIMARY KEY, customer_id integer NOT NULL REFERENCES customers, ordered_at timestamp NOT NULL,
  status text NOT NULL);
CREATE TABLE order_items (
  order_id integer NOT NULL REFERENCES orders, product_id integer NOT NULL REFERENCES products,
  quantity integer NOT NULL, price numeric(10, 2) NOT NULL, PRIMARY KEY (order_id, product_id));
COMMENT ON TABLE customers IS '顾客 People who have bought something';
COMMENT ON TABLE products IS '商品 What the shop sells';
COMMENT ON TABLE orders IS '订单 One purchase of one customer';
COMMENT ON TABLE order_items IS '订单明细 The products of an order with the price paid';
INSERT INTO customers
  SELECT n, (ARRAY['Ada', 'Bo', 'Chen', 'Dina', 'Emil', 'Fang', 'Gita', 'Hugo'])[1 + n % 8] || ' ' || n,
    (ARRAY['Berlin', '上海', 'Lisbon', 'Osaka', 'Toronto'])[1 + n % 5], date '2025-01-01' + n * 2
  FROM generate_series(1, 200) n;
INSERT INTO products
  SELECT n, (ARRAY['Mug', 'Lamp', 'Chair', 'Notebook', 'Bag', 'Kettle'])[1 + n % 6] || ' ' || chr(64 + n),
    (ARRAY['Kitchen', 'Home', 'Home', 'Office', 'Travel', 'Kitchen'])[1 + n % 6], 5 + (n * 37 % 100) + 0.90
  FROM generate_series(1, 24) n;
INSERT INTO orders
  SELECT n, 1 + n * 17 % 200, timestamp '2026-01-01' + n * interval '4 hours' + (n % 11) * interval '7 minutes',
    (ARRAY['paid', 'paid', 'paid', 'shipped', 'returned'])[1 + n % 5]
  FROM generate_series(1, 2000) n;
INSERT INTO order_items
  SELECT o.id, p.id, 1 + (o.id + p.id) % 3, p.price
  FROM orders o JOIN products p ON p.id IN (1 + o.id % 24, 1 + o.id * 7 % 24);
`

const GRAPH = `
CREATE EXTENSION IF NOT EXISTS age;
CREATE SCHEMA semantic;
SET search_path = public, ag_catalog;
SELECT create_graph('ontology_graph');
RESET search_path;
`

/** Gives the port, the database itself for a test's own statements, and how to end it. */
export async function startShopDatabase({ port = 0, graph = true } = {}) {
  const db = new PGlite({ extensions: { age } })
  await db.exec(TABLES)
  if (graph) await db.exec(GRAPH)
  const server = new PGLiteSocketServer({ db, port, host: '127.0.0.1', maxConnections: 50 })
  const listening = new Promise((resolve) =>
    server.addEventListener('listening', (event) => resolve(event.detail)),
  )
  await server.start()
  const address = await listening
  return {
    db,
    port: address.port,
    async close() {
      await server.stop()
      await db.close()
    },
  }
}

if (process.argv[1]?.endsWith('shop-database.mjs')) {
  const { port } = await startShopDatabase({ port: Number(process.argv[2] ?? 0) })
  console.log(`postgresql://postgres:postgres@127.0.0.1:${port}/postgres`)
}

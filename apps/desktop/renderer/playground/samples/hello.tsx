/**
 * Renders one line of text, without any provider or mock.
 */
export default function Hello() {
  return <p className="p-8 text-lg">Hello</p>
}

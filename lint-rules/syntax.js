// What several rules ask about a piece of syntax.

/** The name in `object.name`; nothing for `object[name]`. */
export function memberName(node) {
  return node.type === 'MemberExpression' && !node.computed ? node.property.name : undefined
}

export function isMemberOf(node, objectName, name) {
  return memberName(node) === name && node.object.type === 'Identifier' && node.object.name === objectName
}

/** The key in `{ key: … }` or `{ 'key': … }`. */
export function propertyKey(node) {
  if (node.computed) return undefined
  return node.key.type === 'Identifier' ? node.key.name : node.key.value
}

/** The text of a literal, or of a template that nothing is put into. */
export function plainText(node) {
  if (node.type === 'Literal' && typeof node.value === 'string') return node.value
  if (node.type === 'TemplateLiteral' && node.quasis.length === 1) return node.quasis[0].value.cooked
  return undefined
}

export function baseName(path) {
  return path.split(/[\\/]/).at(-1)
}

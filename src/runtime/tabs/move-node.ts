/** Puts a node under another parent, in place of `before` or at the end, keeping its scroll position and focus. */
export function moveNode(parent: Element, node: Element, before: Node | null = null): void {
  // Not every browser can, and those that can move with its state only what stands in the page already.
  if ('moveBefore' in parent && node.isConnected && parent.isConnected) parent.moveBefore(node, before)
  else parent.insertBefore(node, before)
}

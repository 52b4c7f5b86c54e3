/** Called on a node. Whether it is still in the document; a pseudo-element, which is no node, counts as there. */
export default function isConnected() {
  return this.isConnected !== false;
}

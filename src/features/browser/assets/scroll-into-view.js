/** Called on a node. A text node is brought into view by its parent. */
export default function scrollIntoView() {
  const element = this.nodeType === Node.TEXT_NODE ? this.parentElement : this;
  // A page that scrolls smoothly would still be moving when the element is measured.
  element?.scrollIntoView?.({ block: 'center', inline: 'nearest', behavior: 'instant' });
}

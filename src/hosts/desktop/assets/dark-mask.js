/** Runs before the page does, and gives the shell's loading mask the colours of the loader page. */
export default function darkMask() {
  if (globalThis !== globalThis.top) return;
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`#boot {
    --bg-0: #14171c; --fg: #e9ecf1; --accent: #2ec8a2; --bg-strong: rgba(255, 255, 255, 0.12);
    background: var(--bg-0); color: var(--fg);
  }`);
  document.adoptedStyleSheets.push(sheet);
}

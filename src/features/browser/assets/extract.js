/** The page, or the part that `selector` names, in one of five forms. The page is only read. */
export default async function extract({ what, selector, max }) {
  /** Only the frames of the page's own origin can be read. */
  const pageIn = (frame) => (frame.checkVisibility() ? frame.contentDocument?.body : null);
  const framesIn = (node) => [...node.querySelectorAll('iframe, frame')].flatMap((frame) => pageIn(frame) ?? []);
  const withFrames = (node) => [node, ...framesIn(node).flatMap(withFrames)];

  function findRoot() {
    if (!selector || !document.body) return document.body;
    const pages = withFrames(document.body).map((body) => body.ownerDocument);
    return pages.map((page) => page.querySelector(selector)).find(Boolean);
  }
  // Right after a click on a link, the new page has not even a body yet.
  if (!findRoot() && document.readyState === 'loading') {
    await new Promise((parsed) => document.addEventListener('readystatechange', parsed, { once: true }));
  }
  const root = findRoot();
  if (!root) return { error: 'selector not found' };

  const LEFT_OUT = new Set(['script', 'style', 'noscript', 'nav', 'footer', 'aside', 'svg']);
  const BLOCKS = new Set(['body', 'p', 'div', 'section', 'article', 'li']);
  const FRAMES = new Set(['iframe', 'frame']);
  const first = (query) =>
    withFrames(root)
      .flatMap((node) => [...node.querySelectorAll(query)])
      .slice(0, max);

  function kept(node) {
    const children = [...node.childNodes].filter((child) => !LEFT_OUT.has(child.localName));
    return children.flatMap((child) => (FRAMES.has(child.localName) ? (pageIn(child) ?? []) : child));
  }

  function plainText(node) {
    return node.nodeType === Node.TEXT_NODE ? node.data : kept(node).map(plainText).join('');
  }

  function markdown(node) {
    if (node.nodeType === Node.TEXT_NODE) return node.data.trim() && node.data.replace(/\s+/g, ' ');
    if (node.nodeType !== Node.ELEMENT_NODE) return '';
    const tag = node.localName;
    if (tag === 'br') return '\n';
    if (/^h[1-6]$/.test(tag)) return `\n${'#'.repeat(Number(tag[1]))} ${plainText(node).trim()}\n`;
    if (tag === 'a') {
      const href = node.getAttribute('href');
      const text = plainText(node).trim();
      return href ? `[${text}](${href})` : text;
    }
    if (tag === 'img') {
      const src = node.getAttribute('src');
      return src ? `![${node.getAttribute('alt') ?? ''}](${src})` : '';
    }
    const inner = kept(node).map(markdown).join('');
    return BLOCKS.has(tag) ? `\n${inner}\n` : inner;
  }

  function link(anchor) {
    // A link inside a drawing has neither rendered text nor a resolved address.
    const href = URL.parse(anchor.getAttribute('href'), anchor.baseURI)?.href ?? anchor.getAttribute('href');
    return { text: (anchor.innerText ?? anchor.textContent).trim().slice(0, 200), href };
  }

  function image(img) {
    return {
      src: img.currentSrc || img.src,
      alt: img.alt.slice(0, 200),
      width: img.naturalWidth || img.width,
      height: img.naturalHeight || img.height,
    };
  }

  switch (what) {
    case 'html':
      return {
        html: withFrames(root)
          .map((node) => node.outerHTML)
          .join('\n')
          .slice(0, 200_000),
      };
    case 'text':
      return {
        text: withFrames(root)
          .flatMap((node) => node.innerText || [])
          .join('\n\n')
          .slice(0, 100_000),
      };
    case 'links':
      return { links: first('a[href]').map(link) };
    case 'images':
      return { images: first('img[src]').map(image) };
    case 'markdown': {
      const text = markdown(root).replace(/\n{3,}/g, '\n\n');
      return { markdown: text.trim().slice(0, 100_000) };
    }
    default:
      return { error: `unknown what: ${what}` };
  }
}

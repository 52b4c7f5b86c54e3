import { fetchableSrc } from './images.ts';

// A document may come from anywhere, and is shown in the page that holds the user's access token. The page's policy lets
// no inline script run; here goes what could still act without one.

const REMOVED = 'script, link, meta, base, object, embed, applet, frame, frameset, portal, template, dialog';
const REMOVED_ATTRIBUTE = /^(?:on.*|srcdoc|popover.*|command.*|autofocus|formaction|ping|is|slot|part)$/i;
const ADDRESS = /^(?:(?:xlink:)?href|src|action|data|poster)$/i;
const FRAME_RIGHTS = 'allow-scripts allow-popups allow-forms allow-presentation';

/** Makes rendered Markdown, or a drawing made from it, fit for the page. */
export function makeSafe(root: DocumentFragment | Element): void {
  for (const element of root.querySelectorAll(REMOVED)) element.remove();
  for (const element of root.querySelectorAll('*')) {
    for (const name of element.getAttributeNames()) {
      const isScript = ADDRESS.test(name) && leadsToScript(element.getAttribute(name) ?? '');
      if (REMOVED_ATTRIBUTE.test(name) || isScript) element.removeAttribute(name);
    }
  }
  for (const frame of root.querySelectorAll('iframe')) confine(frame);
}

function leadsToScript(address: string): boolean {
  // Browsers skip blanks and control characters in front of and within a scheme.
  return /^(?:javascript|vbscript):/i.test(address.replace(/[\0-\x20]/g, ''));
}

/** An embedded page may do all but lead the desktop elsewhere. One of this server doesn't get at the desktop either. */
function confine(frame: HTMLIFrameElement): void {
  const url = URL.parse(frame.getAttribute('src') ?? '', document.baseURI);
  const isForeign = url !== null && /^https?:$/.test(url.protocol) && url.origin !== location.origin;
  frame.setAttribute('sandbox', isForeign ? `${FRAME_RIGHTS} allow-same-origin` : FRAME_RIGHTS);
}

/** HTML of a document as elements. Nothing in it has been fetched before the pictures have their addresses. */
export function safeContent(html: string, folder?: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = html;
  makeSafe(template.content);
  for (const picture of template.content.querySelectorAll('img')) {
    const src = fetchableSrc(picture.getAttribute('src') ?? '', folder);
    if (src) picture.src = src;
  }
  return template.content;
}

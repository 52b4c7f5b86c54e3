import { dropAccessTokens, holdsAccessToken } from '../../widgets/access-tokens.ts';
import { appShadowRoots } from '../styles/lib-sheets.ts';

/**
 * Keeps the access token out of whatever is copied or dragged out of the page, in which it stands in the addresses of
 * workspace pictures. The listeners live as long as the page.
 */
export function keepTokenInPage(): void {
  addEventListener('copy', (event) => {
    const selected = selectedContent();
    if (!selected.token || !event.clipboardData) return;
    event.clipboardData.setData('text/html', selected.html);
    event.clipboardData.setData('text/plain', selected.text);
    event.preventDefault();
  });

  addEventListener('dragstart', (event) => {
    const [target] = event.composedPath();
    const { dataTransfer } = event;
    if (!dataTransfer) return;
    if (target instanceof HTMLImageElement) {
      const picture = withoutToken(fragmentOf(target.cloneNode()));
      if (!picture.token) return;
      dataTransfer.clearData('text/uri-list');
      dataTransfer.setData('text/html', picture.html);
      dataTransfer.setData('text/plain', target.alt);
    } else {
      const selected = selectedContent();
      if (selected.token) dataTransfer.setData('text/html', selected.html);
    }
  });
}

/** The selection, which may lie in an app's shadow tree or have whole apps in it. */
function selectedContent() {
  const selection = getSelection();
  const text = selection?.toString() ?? '';
  const [part] = selection?.getComposedRanges?.({ shadowRoots: [...appShadowRoots] }) ?? [];
  const root = part?.startContainer.getRootNode();
  if (part && root instanceof ShadowRoot && root === part.endContainer.getRootNode()) {
    return { text, ...withoutToken(contentOf(part)) };
  }
  const [around] = selection?.getComposedRanges?.({ shadowRoots: [] }) ?? [];
  if (!around || around.collapsed) return { text, token: false, html: '' };
  const { token, html } = withoutToken(contentOf(around));
  // The browser would also write what the apps show, which a range in the page does not hold.
  const apps = [...appShadowRoots].filter(({ host }) => rangeOf(around).intersectsNode(host));
  return { text, token: token || apps.some(holdsAccessToken), html };
}

function withoutToken(taken: DocumentFragment): { token: boolean; html: string } {
  const holder = document.createElement('div');
  holder.append(taken);
  // In a template no address is fetched, not even one that has lost its token.
  const template = document.createElement('template');
  template.innerHTML = holder.innerHTML;
  const token = holdsAccessToken(template.content);
  if (token) dropAccessTokens(template.content);
  return { token, html: template.innerHTML };
}

function rangeOf({ startContainer, startOffset, endContainer, endOffset }: StaticRange): Range {
  const range = document.createRange();
  range.setStart(startContainer, startOffset);
  range.setEnd(endContainer, endOffset);
  return range;
}

const contentOf = (part: StaticRange) => rangeOf(part).cloneContents();

function fragmentOf(node: Node): DocumentFragment {
  const fragment = document.createDocumentFragment();
  fragment.append(node);
  return fragment;
}

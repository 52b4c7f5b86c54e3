import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { entryIcon } from '../entries/glyphs.ts';
import type { Passage } from '../window/browse-port.ts';
import { wikiLinkSpans } from '../links/wiki-spans.ts';
import { documentCites, textNodesOf } from './links-in-text.ts';

interface Context {
  icon: Os['icon'];
  /** Null for an entry that is gone or has no title, whose citation is taken out. */
  find(cite: { kb: string; id: string }): Promise<KnowledgeCitation | null>;
}

type Jump = (kb: string, id: string, passage: Passage | null) => unknown;

/** The text of a rendered preview that is neither code nor a link already. */
const plainTextOf = (root: HTMLElement) =>
  textNodesOf(root).filter((node) => !node.parentElement?.closest('code, pre, a'));

/** Puts links with titles in place of the wiki links in a rendered preview. One without any title stays as it is. */
export function linkifyWikiLinks(root: HTMLElement, onJump: Jump, titleOf: (id: string) => string | undefined): void {
  for (const node of plainTextOf(root)) {
    const parts: (string | Node)[] = [];
    let done = 0;
    for (const { kb, id, index, length } of wikiLinkSpans(node.data)) {
      const written = node.data.slice(index, index + length);
      const textContent = /\|(.*)\]\]$/.exec(written)?.[1]?.trim() || titleOf(id);
      if (!textContent) continue;
      const link = Object.assign(root.ownerDocument.createElement('a'), { href: '#', textContent });
      link.addEventListener('click', (event) => {
        event.preventDefault();
        onJump(kb, id, null);
      });
      parts.push(node.data.slice(done, index), link);
      done = index + length;
    }
    if (done > 0) node.replaceWith(...parts, node.data.slice(done));
  }
}

/** Puts links with titles in place of the citations in a rendered preview, which nobody turns back into Markdown. */
export async function linkifyCites(root: HTMLElement, onJump: Jump, { icon, find }: Context): Promise<void> {
  await Promise.all(
    plainTextOf(root).map(async (node) => {
      const cites = documentCites(node.data);
      if (cites.length === 0) return;
      const entries = await Promise.all(cites.map(({ kb, id }) => find({ kb, id }).catch(() => null)));
      const parts: (string | Node)[] = [];
      let done = 0;
      for (const [at, cite] of cites.entries()) {
        const entry = entries[at];
        parts.push(node.data.slice(done, cite.index));
        done = cite.index + cite.length;
        if (entry) parts.push(linkTo(cite, entry));
      }
      node.replaceWith(...parts, node.data.slice(done));
    }),
  );

  function linkTo({ kb, id, chunk, ref }: ReturnType<typeof documentCites>[number], entry: KnowledgeCitation): Node {
    const page = root.ownerDocument;
    const title = `《${entry.title}》`;
    const link = Object.assign(page.createElement('a'), {
      className: 'kb-cite',
      href: '#',
      title: `${title} · ${ref}`,
    });
    const glyph = Object.assign(page.createElement('span'), { className: 'kb-cite-ico' });
    glyph.innerHTML = icon(entryIcon(entry));
    link.setAttribute('aria-label', link.title);
    link.append(glyph, title);
    link.addEventListener('click', (event) => {
      event.preventDefault();
      onJump(kb, id, chunk === null ? { kb, whole: true } : { kb, chunkIdx: chunk });
    });
    return link;
  }
}

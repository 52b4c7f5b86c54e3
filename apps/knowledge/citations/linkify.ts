import type { KnowledgeCitation } from '../../../src/common/citation.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { entryIcon } from '../entries/glyphs.ts';
import type { Passage } from '../window/browse-port.ts';
import { documentCites, textNodesOf } from './links-in-text.ts';

interface Context {
  icon: Os['icon'];
  /** Null for an entry that is gone or has no title, whose citation is taken out. */
  find(cite: { kb: string; id: string }): Promise<KnowledgeCitation | null>;
}

type Jump = (kb: string, id: string, passage: Passage) => unknown;

/** Puts links with titles in place of the citations in a rendered preview, which nobody turns back into Markdown. */
export async function linkifyCites(root: HTMLElement, onJump: Jump, { icon, find }: Context): Promise<void> {
  const nodes = textNodesOf(root).filter((node) => !node.parentElement?.closest('code, pre, a'));
  await Promise.all(
    nodes.map(async (node) => {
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

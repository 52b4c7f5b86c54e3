import { chartPainter } from '../../suite/charts/document-charts.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { TextBox } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import { labelsOf } from '../model/labels.ts';
import { numberIn } from '../model/numbers.ts';
import type { Section } from '../model/props.ts';
import { noteNumbers, notesRule } from './flows.ts';
import type { Looks } from './looks.ts';
import type { Page } from './pages.ts';
import type { PagePainter } from './paint.ts';
import type { TextContext } from './paragraph.ts';
import { notesOf } from './placed.ts';

/** What the texts are laid out in, as it is at the moment. */
interface Layout {
  doc(): Doc;
  looks(): Looks;
  painter(): PagePainter;
  pages(): readonly { page: Page }[];
}

/** What each section's main text and stories are laid out with. Paragraphs keep theirs, so there is one for each. */
export class TextContexts {
  private readonly layout: Layout;
  private contexts = new WeakMap<Section, Map<string, TextContext>>();
  private numbered: { doc: Doc; pages: number; notes: ReadonlyMap<string, string> } | null = null;

  constructor(layout: Layout) {
    this.layout = layout;
  }

  of(section: Section, story: string): TextContext {
    const known = this.contexts.get(section) ?? new Map<string, TextContext>();
    this.contexts.set(section, known);
    let context = known.get(story);
    if (!context) {
      context = this.make(section, story);
      known.set(story, context);
    }
    return context;
  }

  /** What was laid out so far is laid out anew. */
  forget(): void {
    this.contexts = new WeakMap();
  }

  /** The pages are no longer those by which notes were counted. */
  recount(): void {
    this.numbered = null;
  }

  private make(section: Section, story: string): TextContext {
    const { layout } = this;
    const notesNow = () => this.notes;
    const context: TextContext = {
      section,
      get doc() {
        return layout.doc();
      },
      get cascade() {
        return cascadeOf(layout.doc());
      },
      get looks() {
        return layout.looks();
      },
      get labels() {
        const doc = layout.doc();
        return labelsOf(doc, (doc.stories[story] ?? doc.main).blocks);
      },
      get notes() {
        return notesNow();
      },
      get ownNumber() {
        return notesNow().get(story);
      },
      surroundings: {
        get theme() {
          return layout.doc().theme;
        },
        chart: (chart) => chartsOf(layout.doc())?.(chart) ?? null,
        content: (content, shape) => layout.painter().textBox(shape, content as TextBox, inBox(content as TextBox)),
      },
    };
    /** Lists in a text box count for themselves. */
    const inBox = (box: TextBox): TextContext =>
      Object.create(context, { labels: { get: () => labelsOf(layout.doc(), box.blocks) } }) as TextContext;
    return context;
  }

  /** What stands for each note. Those that are counted by page have their numbers from the pages that there are. */
  private get notes(): ReadonlyMap<string, string> {
    const [doc, pages] = [this.layout.doc(), this.layout.pages()];
    if (this.numbered?.doc === doc && this.numbered.pages === pages.length) return this.numbered.notes;
    let notes = noteNumbers(doc);
    const onPages = notes.size === 0 ? [] : pages.flatMap(({ page }) => Array.from(notesByPage(doc, page)));
    if (onPages.length > 0) notes = new Map([...notes, ...onPages]);
    this.numbered = { doc, pages: pages.length, notes };
    return notes;
  }
}

/** The numbers of a page's footnotes where every page begins to count anew. */
function notesByPage(doc: Doc, { section, regions }: Page): ReadonlyMap<string, string> {
  const { restart, start = 1, format } = notesRule(doc, section, 'footnote');
  if (restart !== 'eachPage') return new Map();
  const ids = regions.filter(({ role }) => role === 'text').flatMap(({ parts }) => notesOf(parts));
  const counted = ids.filter((id) => doc.stories[id]?.kind === 'footnote' && noteNumbers(doc).get(id) !== '');
  return new Map(counted.map((id, i) => [id, numberIn(format, start + i)]));
}

const painters = new WeakMap<SourcePackage, ReturnType<typeof chartPainter>>();

/** What draws the charts that a document's file holds. */
function chartsOf({ source: { pkg }, theme }: Doc): ReturnType<typeof chartPainter> | undefined {
  if (!pkg) return undefined;
  const painter = painters.get(pkg) ?? chartPainter(pkg, theme);
  painters.set(pkg, painter);
  return painter;
}

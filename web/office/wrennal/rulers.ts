/*
 * Draws two rulers around the pages and turns drags on them into edits of the document. Selection,
 * zoom, layout and scrolling ask for draw, which measures the page and column of the caret in the
 * window and builds the strips afresh. Drags end in formatPara for indents and tab stops, or in
 * editor.edit for margins. Window pixels, layout pixels and points meet here: dividing by the
 * view's scale leads from the first to the second, and pt from there to points.
 */
import { bus } from '../suite/core/bus.ts';
import { rafThrottle } from '../suite/core/data.ts';
import { h } from '../suite/core/dom.ts';
import { drag } from '../suite/ui/drag.ts';
import { lengths } from './commands/lengths.ts';
import type { Editor } from './edit/editor.ts';
import { changeSection, sectionAt } from './edit/sections.ts';
import { indentsOf } from './layout/paragraph.ts';
import { pt, px } from './layout/units.ts';
import { cascadeOf } from './model/cascade.ts';
import type { Section, TabStop } from './model/props.ts';

/** A stretch of a ruler, in pixels of the window from where the ruler begins. */
interface Stretch {
  from: number;
  to: number;
}

/** What can be dragged, with how its new place is taken over. Places count from the text's edge, in points. */
interface Mark {
  /**
   * Also makes the CSS class of the mark; a name that starts with tab belongs to a mark that can
   * be pulled off.
   */
  name: string;
  at: number;
  /** Pulled off the ruler, it goes. */
  drop?: (at: number | null) => void;
}

/** Beyond this distance from the ruler, a tab stop is taken away. */
const AWAY = 30;

/** Above and beside the pages: margins, and the indents and tab stops of the paragraph that the caret is in. */
export class Rulers {
  private readonly editor: Editor;
  private readonly across: HTMLElement;
  private readonly down: HTMLElement;
  private readonly work: HTMLElement;

  constructor(editor: Editor, work: HTMLElement, across: HTMLElement, down: HTMLElement) {
    Object.assign(across, { ariaHidden: 'true' });
    Object.assign(down, { ariaHidden: 'true' });
    this.editor = editor;
    this.work = work;
    this.across = across;
    this.down = down;
    for (const event of ['sel', 'zoom', 'layout-done'] as const) bus.on(event, () => this.draw());
    editor.view.scroller.addEventListener('scroll', () => this.draw(), { passive: true });
    // Reached by presses on the strip itself; the marks stop theirs from coming this far.
    across.addEventListener('pointerdown', (event) => this.addTab(event));
  }

  /**
   * The two classes are what remembers whether a ruler is shown: draw reads them back, and a
   * hidden ruler is not measured.
   */
  show({ ruler, vruler }: { ruler: boolean; vruler: boolean }): void {
    this.work.classList.toggle('has-ruler', ruler);
    this.work.classList.toggle('has-vruler', vruler);
    this.draw();
  }

  readonly draw = rafThrottle(() => {
    const { classList } = this.work;
    if (classList.contains('has-ruler')) this.drawAcross();
    if (classList.contains('has-vruler')) this.drawDown();
  });

  /* -------------------------------------------------------------- what is where */

  private get page(): { el: HTMLElement; section: Section; margin: { top: number; bottom: number } } | undefined {
    const { view, selection } = this.editor;
    // Where there is no selection, or its paragraph is not on a page now, the page in view stands
    // in.
    const caret = selection && view.root.querySelector(`.page .wp[data-key="${selection.f.key}"]`)?.closest('.page');
    const shown = view.pages.find(({ el }) => el === caret) ?? view.pages[view.pageInView()];
    return shown && { el: shown.el, section: shown.page.section, margin: shown.page.margin };
  }

  /** The column, cell or box of the caret, from where the ruler begins. */
  private column(): Stretch | undefined {
    const { view, selection } = this.editor;
    const p = selection && view.root.querySelector(`.page .wp[data-key="${selection.f.key}"]`);
    // The nearest holder counts, so in a table cell the ruler measures the cell and not the whole
    // column. Without a caret it is the first text column of the page.
    const holder = p?.closest('.tc-in, .pc') ?? this.page?.el.querySelector('.pc[data-role="text"]');
    if (!holder) return undefined;
    const { left, right } = holder.getBoundingClientRect();
    const start = this.across.getBoundingClientRect().left;
    return { from: left - start, to: right - start };
  }

  /**
   * Numbers count outwards from the text's edge, which is 0, and lose their sign when shown. With
   * a unit of 20 px, text from 100 and paper from 10 to 410, step is 2, first is ceil(-4.5) = -4
   * and last is floor(15.5) = 15. The labels then run -4, -2, 2 and on to 14, and the first of
   * them stands at 20 px.
   */
  private scale(text: Stretch, paper: Stretch, isDown: boolean): HTMLElement[] {
    const { factor } = lengths();
    const unit = px(factor) * this.editor.view.scale();
    // Numbers that would touch each other are left out.
    const step = Math.max(1, Math.ceil(24 / unit));
    const [first, last] = [Math.ceil((paper.from - text.from) / unit), Math.floor((paper.to - text.from) / unit)];
    const side = isDown ? 'top' : 'left';
    return Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => first + i)
      .filter((n) => n !== 0 && n % step === 0)
      .map((n) => h('span', { class: 'rl-number', style: { [side]: `${text.from + n * unit}px` } }, Math.abs(n)));
  }

  private stretch(name: string, { from, to }: Stretch, isDown: boolean): HTMLElement {
    const [start, size] = isDown ? ['top', 'height'] : ['left', 'width'];
    return h('div', { class: name, style: { [start]: `${from}px`, [size]: `${Math.max(0, to - from)}px` } });
  }

  /* ------------------------------------------------------------------- drawing */

  private drawAcross(): void {
    const { page } = this;
    const text = this.column();
    if (!page || !text) return;
    const sheet = page.el.getBoundingClientRect();
    const start = this.across.getBoundingClientRect().left;
    const paper = { from: sheet.left - start, to: sheet.right - start };
    this.across.replaceChildren(
      this.stretch('rl-paper', paper, false),
      this.stretch('rl-text', text, false),
      ...this.scale(text, paper, false),
      ...this.marks(text).map((mark) => this.markElement(mark, text)),
    );
  }

  private marks(text: Stretch): Mark[] {
    const { editor } = this;
    if (!editor.selection || editor.readOnly) return [];
    const look = editor.paragraphLook();
    const { left, right, first } = indentsOf(look, editor.curRun());
    const now = { left: pt(left), right: pt(right), first: pt(first) };
    const width = pt((text.to - text.from) / editor.view.scale());
    // All three indents are written even if one changes, so the paragraph then has them as its
    // own, whatever its style says.
    const indent = (changes: Partial<typeof now>) =>
      editor.formatPara(() => ({ ind: { ...now, ...changes } }), 'Indent');
    const stops = (look.tabs ?? []).filter(({ type }) => type !== 'clear');
    return [
      { name: 'first', at: now.left + now.first, drop: (at) => at !== null && indent({ first: at - now.left }) },
      {
        name: 'hanging',
        at: now.left,
        // The first line's indent counts from the left one, so it is worked out again to keep that
        // mark still. With left 36 and first -18 it stands at 18; left dragged to 54 makes first
        // -36, and 54 - 36 is 18 again.
        drop: (at) => at !== null && indent({ left: at, first: now.left + now.first - at }),
      },
      { name: 'right', at: width - now.right, drop: (at) => at !== null && indent({ right: width - at }) },
      ...stops.map((stop) => ({
        name: `tab ${stop.type}`,
        at: stop.at,
        drop: (at: number | null) =>
          this.setTabs(
            stops.filter((other) => other !== stop),
            at === null ? null : { ...stop, at },
          ),
      })),
    ];
  }

  /** What a style sets has to be taken away by name. */
  private setTabs(stops: readonly TabStop[], added: TabStop | null): void {
    const now = added ? [...stops, added] : stops;
    const { doc } = this.editor;
    // Stops are matched by their exact place. With a style's stops at 72 and 144, dragging the one
    // at 72 to 90 writes stops at 144 and 90 and a clear at 72.
    const styled = cascadeOf(doc).style(this.editor.curPara()?.pPr.style).pPr.tabs ?? [];
    const gone = styled.filter(({ at }) => !now.some((stop) => stop.at === at));
    const tabs = [...now, ...gone.map(({ at }) => ({ at, type: 'clear' }))];
    this.editor.formatPara(() => ({ tabs: tabs.length > 0 ? tabs : undefined }), 'Tabs');
  }

  private markElement({ name, at, drop }: Mark, text: Stretch): HTMLElement {
    const place = (points: number) => `${text.from + px(points) * this.editor.view.scale()}px`;
    const element = h('span', { class: `rl-mark rl-${name}`, style: { left: place(at) } });
    element.addEventListener('pointerdown', (press) => {
      // Else the strip below would take the press as a wish for a new tab stop.
      press.stopPropagation();
      let to: number | null = at;
      drag(press, {
        move: (event) => {
          // Just the distance up or down counts, and just for tab stops. The new place is then
          // null, which drop takes as removal, while the mark waits where it was.
          const isAway = name.startsWith('tab') && Math.abs(event.clientY - press.clientY) > AWAY;
          to = isAway ? null : this.pointsAt(event, text);
          element.style.left = place(to ?? at);
          element.classList.toggle('away', isAway);
        },
        up: (_, { moved }) => (moved ? drop?.(to) : undefined),
        cancel: () => this.draw(),
      });
      press.preventDefault();
    });
    return element;
  }

  /** Places that people would choose by a ruler's lines. */
  private pointsAt({ clientX }: PointerEvent, text: Stretch): number {
    const { factor, step } = lengths();
    const points = pt((clientX - this.across.getBoundingClientRect().left - text.from) / this.editor.view.scale());
    // Rounds to the nearest step of the unit, then to a twentieth of a point. With a factor of 72
    // and a step of 0.125, 50 points are 5.56 steps, so 6 steps or 54 points.
    const nearest = Math.round(points / factor / step) * step * factor;
    return Math.round(nearest * 20) / 20;
  }

  private addTab(press: PointerEvent): void {
    const text = this.column();
    if (!text || !this.editor.selection || this.editor.readOnly || press.button !== 0) return;
    press.preventDefault();
    const at = this.pointsAt(press, text);
    const stops = (this.editor.paragraphLook().tabs ?? []).filter(({ type }) => type !== 'clear');
    // A stop must lie right of the text's beginning and left of its end. The end counts from the
    // ruler, so the ruler's own place is added to compare it with the pointer.
    if (at > 0 && press.clientX < text.to + this.across.getBoundingClientRect().left)
      this.setTabs(stops, { at, type: 'left' });
  }

  private drawDown(): void {
    const { page } = this;
    if (!page) return;
    const { top: start } = this.down.getBoundingClientRect();
    const { top, bottom } = page.el.getBoundingClientRect();
    const scale = this.editor.view.scale();
    const paper = { from: top - start, to: bottom - start };
    // These margins come from the laid out page in layout pixels, so they need the scale but no
    // px.
    const text = { from: paper.from + page.margin.top * scale, to: paper.to - page.margin.bottom * scale };
    this.down.replaceChildren(
      this.stretch('rl-paper', paper, true),
      this.stretch('rl-text', text, true),
      ...this.scale(text, paper, true),
      ...(['top', 'bottom'] as const).map((side) => this.edge(side, text, page.section)),
    );
  }

  /** The edge between a margin and the text, which can be dragged. */
  private edge(side: 'top' | 'bottom', text: Stretch, section: Section): HTMLElement {
    const at = side === 'top' ? text.from : text.to;
    const element = h('span', { class: 'rl-edge', style: { top: `${at}px` } });
    element.addEventListener('pointerdown', (press) => {
      const { editor } = this;
      if (editor.readOnly) return;
      drag(press, {
        move: (_, { dy }) => {
          // The document is changed once, on release; until then just the edge itself moves.
          element.style.top = `${at + dy}px`;
        },
        up: (_, { dy, moved }) => {
          if (!moved) return;
          // Moving down makes the top margin larger but the bottom one smaller.
          const change = pt(dy / editor.view.scale()) * (side === 'top' ? 1 : -1);
          // A margin ends between 0 and 36 points short of half the paper's height, which is 360
          // on a sheet of 792. A negative margin counts by its size.
          const size = Math.min(Math.max(0, Math.abs(section.margin[side]) + change), section.height / 2 - 36);
          editor.edit('Margins', (doc, selection) => ({
            doc: changeSection(doc, sectionAt(doc, selection.f.key), ({ margin }) => ({
              margin: { ...margin, [side]: Math.round(size) },
            })),
          }));
        },
        cancel: () => this.draw(),
      });
      press.preventDefault();
    });
    return element;
  }
}

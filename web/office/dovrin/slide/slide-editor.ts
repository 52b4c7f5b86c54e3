import { bus } from '../../suite/core/bus.ts';
import { h } from '../../suite/core/dom.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { DrawingEditor, isLetter } from '../../suite/drawing/edit/editor.ts';
import type { DrawingTool } from '../../suite/drawing/edit/tools.ts';
import { redrawAround } from '../../suite/drawing/paint/object.ts';
import { findObject } from '../../suite/drawing/placement.ts';
import type { TextSelection } from '../../suite/drawing/text/changes.ts';
import { TextEditor, type TextHost } from '../../suite/drawing/text/editor.ts';
import { N } from '../../suite/page/i18n.ts';
import { brushOn } from '../../suite/ui/brush.ts';
import { exec, refresh } from '../../suite/ui/commands.ts';
import { menuOpen } from '../../suite/ui/menus.ts';
import { changeSheet } from '../model/changes.ts';
import { slideAt, type SlideSheet } from '../model/deck.ts';
import type { Presentation } from '../model/presentation.ts';
import { isPrompting, PromptingDrawing } from './prompts.ts';
import { SlideView } from './slide-view.ts';
import { Stage } from './stage.ts';

const CLICK_REACH = 4;

export interface SlideEditorHost extends Pick<TextHost, 'insertPictures' | 'open'> {
  /** Tells the user what to do next. */
  status: (text: string) => void;
}

/** The slide that shows, as it is worked on: its objects, and the text in one of them. */
export class SlideEditor {
  readonly view: SlideView;
  readonly stage: Stage;
  readonly objects: DrawingEditor;
  readonly text: TextEditor;
  private readonly presentation: Presentation;
  private readonly drawing: PromptingDrawing;
  /** The slide that the editors are at, which they finish before another one shows. */
  private shown: string;
  /** In the text that is being edited, also while something else has the keyboard. */
  private selected: TextSelection | null = null;
  /** Set while a change comes from the editors themselves, which show it already. */
  private isOwnChange = false;
  private readonly status: SlideEditorHost['status'];
  /** Stands where a slide would be. */
  private readonly firstSlide = h(
    'button',
    { type: 'button', class: 'first-slide', onclick: () => exec('newSlide') },
    'Click to add the first slide',
  );

  constructor(container: HTMLElement, presentation: Presentation, host: SlideEditorHost) {
    this.presentation = presentation;
    this.status = host.status;
    this.shown = presentation.focus.slide;
    const layer = document.createElement('div');
    this.drawing = new PromptingDrawing(layer, {});
    this.view = new SlideView(this.drawing);
    this.stage = new Stage(container, this.view);
    const editing: TextHost = {
      ...host,
      drawing: this.drawing,
      objects: () => this.list,
      change: (label, objects, joins) => this.change(label, objects, joins),
      page: () => ({ x: 0, y: 0, ...presentation.deck.size }),
      readOnly: () => presentation.readOnly,
      selected: () => presentation.select({ objects: [...this.objects.ids] }),
      editText: (object, at) => this.editText(object.id, at),
      endText: () => this.endText(),
      ended: () => this.drawing.prompt(null),
      // Typing is undone word by word.
      wordEnded: () => presentation.pause(),
    };
    this.objects = new DrawingEditor(editing);
    this.text = new TextEditor(editing);
    bus.on('zoom', () => this.objects.refresh());
    presentation.onChange(() => this.onChange());
    presentation.onFocus(() => this.onFocus());
    this.listen(layer);
    this.render();
  }

  get zoom(): 'fit' | number {
    return this.stage.zoom;
  }

  setZoom(zoom: 'fit' | number): void {
    this.stage.setZoom(zoom);
  }

  zoomPct(): number {
    return Math.round(this.stage.ratio * 100);
  }

  get idx(): number {
    return this.presentation.index;
  }

  goto(i: number): void {
    const slide = this.presentation.deck.slides[i];
    if (slide) this.presentation.select({ slide: slide.key, objects: [] });
  }

  get scroller(): HTMLElement {
    return this.stage.scroller;
  }

  /** Gives the keyboard back to the slide, or to the text that is being edited. */
  focus(): void {
    if (this.editing()) this.returnToText();
    else this.scroller.focus({ preventScroll: true });
  }

  /** Selects again in the text what was selected before a field or a dialog took the keyboard. */
  returnToText(): void {
    const { root } = this.text.state;
    if (!root) return;
    // A button takes the keyboard, but leaves the selection.
    const selected = this.text.getSel();
    root.focus({ preventScroll: true });
    if (!selected) this.text.rerender(this.selected);
  }

  render(): void {
    const { deck } = this.presentation;
    const slide = slideAt(deck, this.shown);
    this.stage.resize(deck.size);
    this.view.element.hidden = !slide;
    if (slide) this.firstSlide.remove();
    else this.stage.frame.append(this.firstSlide);
    if (!slide) return;
    this.view.show(deck, slide);
    this.objects.refresh();
  }

  /** The objects of the slide that shows. */
  get list(): readonly DrawingObject[] {
    return slideAt(this.presentation.deck, this.shown)?.content().objects ?? [];
  }

  /** Adds objects and selects them, in place of others if need be. */
  add(label: string, objects: readonly DrawingObject[], instead: ReadonlySet<string> = new Set()): void {
    const kept = this.list.filter(({ id }) => !instead.has(id));
    const focus = { objects: objects.map(({ id }) => id) };
    this.presentation.changeSlide(label, (sheet) => ({ ...sheet, objects: [...kept, ...objects] }), { focus });
  }

  /** Puts other objects on the slide, as one step. */
  change(label: string, objects: readonly DrawingObject[], joins?: string): void {
    const put = (sheet: SlideSheet) => (objects === sheet.objects ? sheet : { ...sheet, objects });
    this.isOwnChange = true;
    try {
      const options = joins === undefined ? {} : { joins };
      this.presentation.change(label, (deck) => changeSheet(deck, this.shown, put), options);
    } finally {
      this.isOwnChange = false;
    }
    this.showTool();
  }

  get tool(): DrawingTool | null {
    return this.objects.tool;
  }

  /** Chooses what the next press on the slide draws. */
  setTool(tool: DrawingTool | null): void {
    this.endInteraction();
    if (this.editing()) this.endText();
    if (tool) {
      brushOn()?.stop();
      // Its keys are the slide's.
      this.scroller.focus({ preventScroll: true });
    }
    this.objects.setTool(tool);
    this.showTool();
    refresh();
    if (!tool) return;
    const isClicked = tool.kind === 'freeform' || tool.kind === 'curve';
    this.status(
      isClicked ? N('Click to add points; double-click to finish') : N('Drag to draw; hold Shift to constrain'),
    );
  }

  endInteraction(): void {
    this.objects.endInteraction();
  }

  editing(): boolean {
    return this.text.active();
  }

  /** Lets the user type into an object, whose prompt makes way for its real text. */
  editText(id: string, at: MouseEvent | KeyboardEvent | null, options: Parameters<TextEditor['begin']>[1] = {}): void {
    if (this.presentation.readOnly) return;
    this.endText();
    this.objects.select([id]);
    this.drawing.prompt(id);
    this.text.begin(id, { ...options, at: at instanceof MouseEvent ? at : null });
    refresh();
  }

  endText(): void {
    this.text.end();
    this.presentation.pause();
  }

  private showTool(): void {
    const isDrawing = this.objects.tool !== null;
    // The advice how to draw has served.
    if (!isDrawing && this.scroller.classList.contains('drawing')) this.status('');
    this.scroller.classList.toggle('drawing', isDrawing);
  }

  private onChange(): void {
    if (!this.isOwnChange && this.editing()) this.keepText();
    // Another slide that is about to show draws all anew.
    if (this.presentation.focus.slide === this.shown) this.render();
  }

  /** After an undo, a text that is being edited goes on in the same elements. */
  private keepText(): void {
    const { object } = this.text.target() ?? {};
    const element = object && this.drawing.elementOf(object.id);
    if (!object || !element) {
      this.text.update();
      return;
    }
    if (object.kind === 'shape') redrawAround(element, object, this.view.surroundings);
    const top = this.list.find((other) => findObject([other], object.id));
    if (top) this.drawing.adopt(top);
    this.text.rerender(this.text.getSel() ?? this.selected);
  }

  private onFocus(): void {
    const { slide, objects } = this.presentation.focus;
    if (this.shown !== slide) {
      const hadKeys = this.scroller.contains(document.activeElement);
      this.endText();
      this.shown = slide;
      this.render();
      // The text that was being written has taken the keyboard along.
      if (hadKeys) this.focus();
    }
    this.objects.select(objects);
    this.showTool();
    bus.emit('selection');
  }

  private listen(layer: HTMLElement): void {
    let pressed: PointerEvent | null = null;
    this.scroller.addEventListener('pointerdown', (event) => {
      pressed = event;
      if (event.target === this.scroller) {
        this.endText();
        this.objects.select([]);
      }
      if (!this.editing()) this.focus();
    });
    // A click on a text begins to edit it at once, as the prompts promise.
    layer.addEventListener('click', (event) => {
      const isClick =
        pressed && Math.hypot(event.clientX - pressed.clientX, event.clientY - pressed.clientY) < CLICK_REACH;
      const [only, ...others] = this.objects.selection;
      // The drag that a press might have become has taken the event's own target.
      const under = document.elementFromPoint(event.clientX, event.clientY);
      const words = under?.closest('.drawn-words,.prompting');
      const adds = event.shiftKey || event.ctrlKey || event.metaKey;
      if (isClick && words && !adds && !this.editing() && only && others.length === 0) this.editText(only.id, event);
    });
    this.scroller.addEventListener('keydown', (event) => this.onKey(event));
    // An embedding page rewrites selected text in the elements themselves, and lets go of the selection.
    new MutationObserver(() => {
      if (!this.editing() || document.getSelection()?.rangeCount) return;
      this.presentation.pause();
      this.text.sync();
      this.presentation.pause();
    }).observe(layer, { childList: true, characterData: true, subtree: true });
    document.addEventListener('selectionchange', () => {
      const selected = this.editing() ? this.text.getSel() : null;
      if (!selected) return;
      this.selected = selected;
      bus.emit('selection');
      refresh();
    });
  }

  /** Who writes with nothing selected fills the first placeholder that is empty. */
  fillPrompt(): void {
    const first = this.list.find(isPrompting);
    if (first) this.editText(first.id, null);
  }

  private onKey(event: KeyboardEvent): void {
    // An open menu has the keys, though the slide has the focus.
    if (menuOpen() || event.defaultPrevented) return;
    if (event.key === 'Escape' && this.tool) {
      this.setTool(null);
      event.preventDefault();
      return;
    }
    if (!this.editing()) {
      if (!this.objects.key(event) && this.objects.ids.size === 0 && isLetter(event)) this.fillPrompt();
      return;
    }
    if (event.key !== 'Escape' || event.isComposing) return;
    this.endText();
    this.focus();
    event.preventDefault();
  }
}

import {
  computed,
  type ComputedRef,
  inject,
  type InjectionKey,
  onScopeDispose,
  shallowRef,
  type ShallowRef,
  watch,
} from 'vue';
import { pointInShapeFrame } from '../../../../src/common/board/geometry/hit-test.ts';
import type { Box, Camera, CanvasNode, Point, Size } from '../../../../src/common/board/model/records.ts';
import type { Entry } from '../../../../src/common/knowledge/entry.ts';
import type { BoardIndex, BoardItem, CardItem, DrawnItem } from '../scene/board-index.ts';
import { createBoardIndex } from '../scene/board-index.ts';
import { type Port, portsOf } from '../scene/ports.ts';
import type { Tr } from '../../texts/dictionary.ts';
import type { Kit } from '../commands/kit.ts';
import type { BoardSession } from '../session/board-session.ts';
import type { Gesture, StagePoint, ToolName } from './gesture.ts';
import { createLaser } from './laser.ts';

export const SURFACE: InjectionKey<BoardSurface> = Symbol('board surface');

/** The surface that the calling component is part of. Its `board` is the board's session. */
export function useSurface(): BoardSurface {
  const surface = inject(SURFACE);
  if (!surface) throw new Error('The component is outside a board');
  return surface;
}

/** What is being drawn, before it is on the board. In board units. */
export type Draft =
  | ({ kind: 'marquee' | 'region' | 'section' } & Box)
  /** A frame shape, or a line of the line menu. A line goes from `x` and `y` by the signed width and height. */
  | ({ kind: 'shape'; type: string } & Box)
  | { kind: 'pen'; d: string }
  | { kind: 'link'; from: Point; to: Point };

interface Context {
  kit: Kit;
  tr: Tr;
  /** Puts an entry of the board below another in the tree. */
  fileEntry(id: string, parent: string): unknown;
  /** Makes a document below the board. Gives its id, or the empty text when it could not be made. */
  addDocument(title: string): Promise<string>;
  /** Makes a document that belongs to another board this board's own. Null for one that stands by itself. */
  copyEntry(kb: string, id: string): Promise<Pick<Entry, 'id' | 'path'> | null>;
  /** Shows the file behind a card. */
  openFile(card: CanvasNode): unknown;
}

export type BoardSurface = ReturnType<typeof createSurface>;

/** In pixels. */
const VIEW_MARGIN = 120;
/** A memo's letters are five pixels high. */
const READABLE_ZOOM = 0.33;
const MANY_ITEMS = 250;

/** The board as it is on screen: what is in view, and what the pointer is doing. */
export function createSurface(board: BoardSession, { kit, tr, fileEntry, addDocument, copyEntry, openFile }: Context) {
  const stageEl = shallowRef<HTMLElement | null>(null);
  const size = shallowRef<Size>({ width: 0, height: 0 });
  const tool = shallowRef<ToolName>('select');
  /** Id of the item that a connector is being drawn from, or empty. */
  const linkFrom = shallowRef('');
  const laser = createLaser(() => board.camera.value.zoom);
  const index = createBoardIndex();

  const observer = new ResizeObserver(([entry]) => {
    if (entry) size.value = { width: entry.contentRect.width, height: entry.contentRect.height };
  });
  watch(stageEl, (element) => {
    observer.disconnect();
    if (element) observer.observe(element);
  });
  onScopeDispose(() => observer.disconnect());

  /** Reading it brings the index up to date. */
  const scene: ComputedRef<{ index: BoardIndex }> = computed(() => {
    index.update(board.state.value);
    return { index };
  });
  /** The part of the board that is in view. */
  const view = computed<Box>(() => {
    const { x, y, zoom } = board.camera.value;
    return { x, y, width: size.value.width / zoom, height: size.value.height / zoom };
  });
  /** Somewhat more, and in steps, so that panning by a few pixels changes nothing. */
  const mountedArea = computed<Box>((before) => {
    const { x, y, width, height } = view.value;
    const margin = VIEW_MARGIN / board.camera.value.zoom;
    const fits =
      before &&
      before.x <= x &&
      before.y <= y &&
      before.x + before.width >= x + width &&
      before.y + before.height >= y + height &&
      before.width <= width + 4.5 * margin;
    if (fits) return before;
    return { x: x - 2 * margin, y: y - 2 * margin, width: width + 4 * margin, height: height + 4 * margin };
  });
  /** So many items are so small that nobody can read them. They are drawn as one picture. */
  const isDistant = computed(
    () => board.camera.value.zoom < READABLE_ZOOM && scene.value.index.inside(mountedArea.value).length > MANY_ITEMS,
  );
  const mounted = computed(() => {
    if (isDistant.value) return { cards: [], elements: [], links: [] };
    const items = scene.value.index.inside(mountedArea.value).sort((a, b) => a.at - b.at);
    return {
      cards: items.filter((item): item is CardItem => item.kind === 'node').map(({ record }) => record),
      elements: items.filter((item): item is DrawnItem => item.kind === 'draw').map(({ record }) => record),
      links: items.flatMap((item) => (item.kind === 'edge' && item.line ? item.line : [])),
    };
  });

  return {
    board,
    kit,
    tr,
    fileEntry,
    addDocument,
    copyEntry,
    openFile,
    stageEl,
    size,
    scene,
    view,
    /** What has to be drawn now. */
    mounted,
    mountedArea,
    isDistant,

    tool: tool as Readonly<ShallowRef<ToolName>>,
    setTool(next: ToolName): void {
      tool.value = next;
      linkFrom.value = '';
    },
    /** What places one thing has done so. */
    restTool(): void {
      tool.value = 'select';
    },
    /** The gesture that is going on. */
    gesture: shallowRef<Gesture | null>(null),
    /** Space was pressed: the next drag moves the board, whatever the tool. */
    spacePan: shallowRef(false),
    /** Where the pointer was last. */
    pointer: shallowRef<StagePoint | null>(null),
    /** Id of what is under the pointer, or empty. */
    hover: shallowRef(''),
    draft: shallowRef<Draft | null>(null),
    snap: shallowRef<Port | null>(null),
    linkFrom,
    laser,
    /** Tells how large something is that is being resized. */
    sizeTip: shallowRef<{ text: string; at: Point } | null>(null),

    portsOf(id: string): Port[] {
      const box = scene.value.index.endpoint(id);
      return box ? portsOf(box) : [];
    },

    /** A selected shape is pressed anywhere inside it, and not only on its outline. */
    selectedShapeAt({ x, y }: Point): string {
      const { index: items } = scene.value;
      const shapes = board.selection.value.flatMap((id) => {
        const item = items.at(id);
        return item?.kind === 'draw' && pointInShapeFrame(item.record, x, y) ? item : [];
      });
      return shapes.sort((a, b) => b.at - a.at)[0]?.id ?? '';
    },

    item: (id: string): BoardItem | undefined => scene.value.index.at(id),
    zOf: (id: string): number => scene.value.index.zOf(id),

    /** Where something at a point of the window lies on the board. */
    pointAt({ clientX, clientY }: { clientX: number; clientY: number }): StagePoint {
      const { left = 0, top = 0 } = stageEl.value?.getBoundingClientRect() ?? {};
      const [lx, ly] = [clientX - left, clientY - top];
      const { x, y, zoom }: Camera = board.camera.value;
      return { x: x + lx / zoom, y: y + ly / zoom, lx, ly };
    },

    /** The other way round, in pixels from the top left corner of the stage. */
    onStage({ x, y }: Point): { left: number; top: number } {
      const { camera } = board;
      return { left: (x - camera.value.x) * camera.value.zoom, top: (y - camera.value.y) * camera.value.zoom };
    },
  };
}

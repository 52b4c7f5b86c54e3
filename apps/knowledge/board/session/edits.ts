import { computed, shallowRef, type ShallowRef } from 'vue';
import { createHistory } from '../../../../src/common/board/editing/history.ts';
import type { Camera, Canvas } from '../../../../src/common/board/model/records.ts';
import { type BoardState, boardState, sameState } from './board-state.ts';

/** What a change gives: the pieces of the board that are new. */
export type Edit = (board: BoardState) => Partial<BoardState>;

/** A change that is still going on, such as a drag or a text that is being typed. It makes one undo step. */
export interface Step {
  /** False once it is over, or once another change has begun. */
  readonly isOpen: boolean;
  /** Puts `edit`, made to the board as it was when the step began, in the place of what the step did so far. */
  update(edit: Edit): void;
  /** What it did so far stays, and is what the next `update` begins with. */
  keep(): void;
  end(): void;
  /** Puts everything back. */
  cancel(): void;
}

interface Snapshot {
  state: BoardState;
  camera: Camera;
}

export type Edits = ReturnType<typeof createEdits>;

interface Context {
  camera(): Camera;
  moveCamera(camera: Camera): void;
  /** False while nothing may be changed. */
  canEdit(): boolean;
}

/** The board's content, with what the user can undo. */
export function createEdits(first: BoardState, { camera, moveCamera, canEdit }: Context) {
  const state = shallowRef(first);
  const settled = shallowRef(first.doc);
  const history = createHistory<Snapshot>();
  const counted = shallowRef({ canUndo: false, canRedo: false });
  /** The step that is going on, and how the board was before. */
  let open: { step: Step; before: Snapshot; base: BoardState } | null = null;

  const now = (): Snapshot => ({ state: state.value, camera: camera() });
  const withEdit = (board: BoardState, edit: Edit): BoardState => {
    const next = boardState({ ...board, ...edit(board) });
    return sameState(next, board) ? board : next;
  };

  function count(): void {
    const isChanged = open !== null && open.before.state !== state.value;
    counted.value = { canUndo: history.canUndo || isChanged, canRedo: history.canRedo && !isChanged };
  }

  function close(): void {
    if (open && open.before.state !== state.value) history.push(open.before);
    open = null;
    settled.value = state.value.doc;
    count();
  }

  function begin(): Step {
    close();
    const before = now();
    const step: Step = {
      get isOpen() {
        return open?.step === step;
      },
      update(edit) {
        if (open?.step !== step || !canEdit()) return;
        state.value = withEdit(open.base, edit);
        count();
      },
      keep() {
        if (open?.step === step) open.base = state.value;
      },
      end() {
        if (open?.step === step) close();
      },
      cancel() {
        if (open?.step !== step) return;
        state.value = open.before.state;
        close();
      },
    };
    open = { step, before, base: before.state };
    return step;
  }

  function travel(direction: 'undo' | 'redo'): void {
    close();
    const next = canEdit() ? history[direction](now()) : null;
    if (!next) return;
    state.value = next.state;
    settled.value = next.state.doc;
    moveCamera(next.camera);
    count();
  }

  return {
    state,
    settled: settled as Readonly<ShallowRef<Canvas>>,
    canUndo: computed(() => counted.value.canUndo),
    canRedo: computed(() => counted.value.canRedo),
    begin,

    /** Changes the board, as one undo step. */
    change(edit: Edit): void {
      const step = begin();
      step.update(edit);
      step.end();
    },

    /** Shows another state of the board, such as the one that is stored now. That needs no leave to change anything. */
    replace(next: BoardState): void {
      close();
      if (!sameState(next, state.value)) {
        history.push(now());
        state.value = next;
      }
      close();
    },

    /**
     * Takes in what was not done by the user here and now, such as a picture that is ready. No undo takes it back, so
     * `edit` is also made to the boards that undo and redo lead to, where its card may be missing.
     */
    arrive(edit: Edit): void {
      const done = new Map<BoardState, BoardState>();
      const arrived = (board: BoardState): BoardState => {
        const next = done.get(board) ?? withEdit(board, edit);
        done.set(board, next);
        return next;
      };
      history.rewrite((snapshot) => ({ ...snapshot, state: arrived(snapshot.state) }));
      if (open) {
        open.before = { ...open.before, state: arrived(open.before.state) };
        open.base = arrived(open.base);
      }
      state.value = arrived(state.value);
      settled.value = state.value.doc;
      count();
    },

    undo: () => travel('undo'),
    redo: () => travel('redo'),
  };
}

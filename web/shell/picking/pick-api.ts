/*
 * Builds the pick object for one window: `context` reads or writes the context kept on the window
 * record, while `inspect` and `reveal` pass the same record on to the inspection module. The state
 * lives on `win`, so each call sees the current value.
 */
import { asText, isRecord } from '../../../src/common/json.ts';
import type { ElementPick, WindowRecord } from '../../core/records/window.ts';
import { type InspectOptions, revealWinPick, startPickInspect } from './inspection.ts';

type PickContext = WindowRecord['pickContext'];

/** `os.pick`. */
export function makePickApi(win: WindowRecord) {
  return {
    /** The knowledge entry on view. With an argument, sets or clears it. */
    context(...given: [value?: Partial<PickContext>]): PickContext {
      const [value] = given;
      // The number of arguments decides, not the value: `context()` only reads, but
      // `context(undefined)` clears.
      if (given.length > 0) {
        win.pickContext = isRecord(value)
          ? { kb: asText(value.kb), id: asText(value.id), title: asText(value.title) }
          : null;
      }
      return win.pickContext;
    },
    inspect: (options?: InspectOptions) => startPickInspect(win, options),
    reveal: (target?: Partial<ElementPick> | null) => revealWinPick(win, target),
  };
}

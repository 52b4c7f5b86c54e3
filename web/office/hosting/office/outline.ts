import type { PageEvents } from '../../suite/contract.ts';
import type { WordHeading } from '../../suite/contract/wrennal.ts';
import { type FrameWindow, wordPage } from './pages.ts';

/** How long the headings wait for further changes. */
const DELAYS = { 'doc-loaded': 0, 'doc-changed': 400, sel: 150 } satisfies Partial<Record<keyof PageEvents, number>>;

/** Tells of a document's headings whenever they are others, in place of the page's own list. Gives the way to end it. */
export function bindOutline(win: FrameWindow, tell: (headings: WordHeading[]) => void): () => void {
  const page = wordPage(win);
  if (!page) return () => {};
  const { app, bus, panes } = page;
  if (app.opts.docMap) app.toggleDocMap(false);
  let sent = '';
  let timer: ReturnType<typeof setTimeout> | undefined;
  const send = () => {
    const headings = panes.docmap.items();
    const text = JSON.stringify(headings);
    if (text === sent) return;
    sent = text;
    tell(headings);
  };
  const events = Object.keys(DELAYS) as (keyof typeof DELAYS)[];
  const leave = events.map((event) =>
    bus.on(event, () => {
      clearTimeout(timer);
      timer = setTimeout(send, DELAYS[event]);
    }),
  );
  send();
  return () => {
    clearTimeout(timer);
    for (const end of leave) end();
  };
}

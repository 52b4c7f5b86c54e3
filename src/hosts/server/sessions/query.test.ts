/*
 * Checks filters, order, paging and counts of `sessionQuery` against one fixed set of rows,
 * comparing the ids found in their order.
 */
import { expect, test } from 'vitest';
import type { SessionListRow } from '../../../common/protocol/payloads/session.ts';
import { sessionQuery } from './query.ts';

/**
 * `fields` is spread last, so it overrides any default.
 */
function row(id: string, fields: Partial<SessionListRow>): SessionListRow {
  const blank = {
    model: '',
    channel: 'web',
    parentSid: '',
    taskId: '',
    taskName: '',
    title: '',
    appId: '',
    appTitle: '',
  };
  const rest = { displayTitle: '', startTime: '', lastTime: '', lastUserMessage: '', workspace: '', status: 'idle' };
  return { id, ...blank, ...rest, messageCount: 1, busy: false, awaiting: '', lock: null, ...fields };
}

/**
 * The order matters: the offset case counts positions, and `late` stands before `early` to show
 * that children are sorted. The app id `__proto__` would be lost if the counts were assigned to a
 * plain object.
 */
const ROWS = [
  row('web', { displayTitle: 'Holiday Plans' }),
  row('late', { channel: 'subagent:web', parentSid: 'web', startTime: '2' }),
  row('early', { channel: 'subagent:web', parentSid: 'web', startTime: '1' }),
  row('slack', { channel: 'plugin:slack' }),
  row('irc', { channel: 'plugin:irc' }),
  row('task', { channel: 'task:t1', taskId: 't1', taskName: 'Backup' }),
  row('hook', { channel: 'hook:h1', appId: '__proto__', appTitle: 'Old', lastTime: '1' }),
  row('app', { appId: '__proto__', appTitle: 'New', lastTime: '2' }),
];

// An empty `ids` list finds nothing, while a value that is no list is ignored. A limit of 0 means
// the default and -1 becomes 1; an offset of -3 becomes 0.
test.each([
  [{ q: ' holiday ' }, 'web'],
  [{ q: 'backup' }, 'task'],
  [{ taskId: 't1' }, 'task'],
  [{ parentSid: 'web', roots: true }, 'early late'],
  [{ roots: true, excludeChannels: ['web', 'task'] }, 'slack irc'],
  [{ channels: ['plugin'] }, 'irc'],
  [{ channels: ['plugin:slack', 'web'], excludeHasApp: true }, 'web slack'],
  [{ appIds: ['__proto__'], excludeIds: ['hook'] }, 'app'],
  [{ ids: [] }, ''],
  [{ offset: 6, limit: 0, ids: 'not a list' }, 'hook app'],
  [{ offset: -3, limit: -1 }, 'web'],
])('%j finds "%s"', (params, ids) => {
  expect(
    sessionQuery(ROWS, params)
      .items.map(({ id }) => id)
      .join(' '),
  ).toBe(ids);
});

test("the counts follow the user's folders but no other filter, and hidden sub-agents still count for their parent", () => {
  const page = sessionQuery(ROWS, { roots: true, excludeIds: ['task', 'late'], channels: ['web'], limit: 1 });
  // `late` is excluded from the page, yet `web` still counts two children.
  expect(page).toMatchObject({ total: 3, hasMore: true, items: [{ id: 'web', subCount: 2 }] });
  // `web`, `hook` and `app` make up the three under `web`; each plugin row counts under two keys.
  expect(page.channelCounts).toEqual({ web: 3, slack: 1, 'plugin:slack': 1, plugin: 1, 'plugin:irc': 1 });
  expect(Object.entries(page.appCounts)).toEqual([['__proto__', { title: 'New', count: 2, lastTime: '2' }]]);
});

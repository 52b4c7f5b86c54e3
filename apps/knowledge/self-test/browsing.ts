/*
 * Checks the browsing rules as plain functions over small literal records: how much of a view to
 * reload after a change, how tabs are keyed, saved and closed, and how view history moves. Each
 * case compares a result with its expected value, and in the history case one stack is carried
 * from step to step, so the order of those calls matters.
 */
import { knowledgeChangePlan, strongerPlan } from '../browsing/rules/change-plan.ts';
import { createNavStack } from '../browsing/rules/nav-stack.ts';
import { entryTab, filterTab, folderTab, neighbours, nextViewKey, pinTab, tabPayload } from '../browsing/rules/tabs.ts';
import type { Suite } from './suite.ts';

export const selfTestBrowsing: Suite = async ({ assert }) => {
  await assert.case('change-plan', () => {
    const shown = { kbId: 'red', view: 'browse' } as const;
    const plan = (kind: string, kb = 'red') => knowledgeChangePlan({ e: 'x', kind, kb }, shown);
    // Without an event there is nothing to narrow the reload by, so the widest plan is expected.
    assert.equal(knowledgeChangePlan(null, shown), 'all');
    assert.deepEqual(
      [plan('entry'), plan('entry', 'blue'), plan('index'), plan('other')],
      ['tree', 'kbs', 'index', 'list'],
    );
    // Plans have a rank: merging kbs with tree has to keep tree.
    assert.equal(strongerPlan('kbs', plan('entry')), 'tree');
  });

  await assert.case('tab-records', () => {
    // The first tab carries a negative scrollTop, a path and an unsaved flag; the saved row below
    // is expected with scrollTop 0 and neither extra field.
    const tabs = [
      entryTab('red', 'k1', { title: 'One', scrollTop: -3, path: '/one.md', unsaved: true }),
      folderTab('red', 'k2', 'Two'),
      pinTab('red', 'stats'),
      entryTab('blue', 'k1'),
      filterTab('red', { recursive: true, tags: ['sea'] }, 'sea'),
    ];
    assert.deepEqual(
      tabs.map(({ key }) => key),
      ['red/k1', 'folder:red:k2', 'pin:stats', 'blue/k1', 'list:red:sea'],
    );
    const row = { key: 'red/k1', kbId: 'red', id: 'k1', title: 'One', scrollTop: 0 };
    const pinned = { key: 'pin:stats', kbId: 'red', id: '', title: '', scrollTop: 0, kind: 'stats' };
    // Folder, filter and other-base tabs are left out, and since the active tab is a folder,
    // active becomes empty.
    assert.deepEqual(tabPayload(tabs, 'folder:red:k2', 'red'), { active: '', tabs: [row, pinned] });
    // Going outward from the closing pin at index 2, the right side (4) comes first, then the left
    // from nearest to farthest (1, 0); blue/k1 is closing too.
    const next = neighbours(tabs, new Set(['pin:stats', 'blue/k1']), 'pin:stats').map(({ key }) => key);
    assert.deepEqual(next, ['list:red:sea', 'folder:red:k2', 'red/k1']);
    assert.equal(nextViewKey([{ key: 'canvas' }, { key: 'canvas#2' }], 'canvas'), 'canvas#3');
  });

  await assert.case('nav-history', () => {
    const history = createNavStack();
    const [root, folder] = [{ view: 'browse' }, { view: 'browse', parent: 'k1' }] as const;
    // A view that differs only in its tab adds no history step.
    assert.deepEqual(
      [history.push(root), history.push({ ...root, tab: 'content' }), history.push(folder)],
      [true, false, true],
    );
    assert.deepEqual([history.back(), history.back(), history.forward()], [root, null, folder]);
    // Pushing after a step back must discard the forward branch.
    history.back();
    history.push({ view: 'recent' });
    assert.deepEqual([history.canForward(), history.canBack()], [false, true]);
  });
};

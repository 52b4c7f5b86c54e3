/*
 * Checks the parts that tie a window together: texts by language, a port and a ref that are bound
 * after they were handed out, and a list of clean-up steps. The port and the ref are used too
 * early, bound, and bound again, in that order, as the later checks need the earlier binding.
 */
import { createDispose } from '../window/dispose.ts';
import { deferredPort, lateRef } from '../window/late-binding.ts';
import { createTr, L } from '../texts/dictionary.ts';
import type { Suite } from './suite.ts';

export const selfTestAssembly: Suite = ({ assert }) =>
  assert.case('assembly-host', () => {
    // Hands back what was thrown so that its message can be matched; undefined means the action
    // went through.
    const failure = (action: () => unknown): unknown => {
      try {
        action();
      } catch (error) {
        return error;
      }
      return undefined;
    };

    const [chinese, english] = [{ lang: 'zh-CN' }, { lang: 'en' }] as const;
    const first: { lang: string } = { ...chinese };
    const trOf = (os: { lang: string }) => createTr(os as Parameters<typeof createTr>[0]);
    const [tr, other] = [trOf(first), trOf(english)];
    assert.equal(tr('saved'), L['zh-CN'].saved);
    assert.equal(other('saved'), L.en.saved);
    // Changes the object that `tr` was made from, so the language has to be read at each call.
    first.lang = 'ja';
    assert.equal(tr('saved'), L.en.saved, 'a language without texts falls back to English');

    const port = deferredPort<{ selectKb(): string }>('browse');
    assert.match(
      failure(() => port.read('selectKb')),
      /"browse\.selectKb" used before bind/,
    );
    port.bind({ selectKb: () => 'kb' });
    assert.equal(port.read('selectKb')(), 'kb');
    assert.match(
      failure(() => port.bind({ selectKb: () => '' })),
      /bound twice/,
    );

    const ref = lateRef<string>('fileItems');
    const cell = { value: 'e1' };
    assert.match(
      failure(() => ref.value),
      /"fileItems" used before bind/,
    );
    assert.match(
      failure(() => ref.bind({} as typeof cell)),
      /bind empty/,
    );
    // Succeeds because the refused empty cell above did not count as a binding.
    ref.bind(cell);
    assert.equal(ref.value, 'e1');
    ref.value = 'e2';
    assert.equal(cell.value, 'e2');
    assert.match(
      failure(() => ref.bind(cell)),
      /bound twice/,
    );

    const ran: string[] = [];
    const dispose = createDispose();
    dispose.add(() => ran.push('first'));
    dispose.add(undefined);
    dispose.add(() => ran.push('last'));
    dispose.run();
    dispose.run();
    // Steps run last to first, and the second `run` repeats none of them.
    assert.deepEqual(ran, ['last', 'first']);
  });

import { expect, test } from 'vitest';
import { tempLogger } from '../../../../test/support/logs.ts';
import type { LoggingConfig } from '../../../common/config.ts';
import { defineTraits } from '../tool-traits.ts';
import { readSecurityEvents } from './security-reader.ts';
import { contentPreview } from './tool-arguments.ts';
import { logToolCall, logToolDenied, logToolError, logToolResult } from './tool-log.ts';

const CALL = { id: 'c', name: 'exec', arguments: { command: 'mysql -phunter2', env: { A: 'private' } } };

function toolContext(logging: Partial<LoggingConfig> = {}) {
  const { logger, dir, lines } = tempLogger();
  return { logger, logsDir: dir, lines, sessionId: 's', getConfig: () => ({ logging }) };
}

defineTraits('exec', { approval: 'command', logged: { env: 'nothing' } });
defineTraits('write_file', { approval: 'write' });

test('a preview is redacted before it is clipped', () => {
  expect(contentPreview('https://ann:hunter2-and-more@host/', 18)).toBe('https://ann:***@ho…');
});

test('tracing adds detail lines, and no setting lets a secret through', () => {
  const ctx = toolContext({ toolTrace: true, toolTraceRedact: false, toolPreviewMax: 40 });
  logToolCall(ctx, CALL, { summary: 'Run mysql -phunter2', danger: 'confirm' });
  logToolResult(ctx, CALL, { content: 'x'.repeat(50), file: { path: 'a' }, meta: { other: 1 } }, 7);

  expect(ctx.lines()).toMatchObject([
    { event: 'tool.call', detail: { name: 'exec', id: 'c', sessionId: 's', argsKeys: ['command', 'env'] } },
    { event: 'tool.call_detail', detail: { arguments: { command: 'mysql -p***' } } },
    { event: 'tool.result', detail: { contentLen: 50, contentPreview: `${'x'.repeat(40)}…`, metaKeys: ['file'] } },
    { event: 'tool.result_detail', detail: { isError: false, ms: 7, content: 'x'.repeat(50) } },
  ]);
  expect(JSON.stringify(ctx.lines())).not.toMatch(/hunter2|private/);
});

test.each([
  ['exec', { rule: 'sandboxBlocked' }, [{ kind: 'command', result: 'sandbox_denied', resource: '/a' }]],
  ['write_file', { reason: 'confirm:rejected' }, [{ kind: 'write', result: 'rejected', rule: 'confirm:rejected' }]],
  ['fetch', { reason: 'audit:denied' }, [{ kind: 'tool', result: 'deny' }]],
  ['exec', { securityLogged: true }, []],
])('a denial of %s with %j reaches the security log once', (name, denial, rows) => {
  const ctx = toolContext();
  logToolDenied(ctx, { id: 'c', name, arguments: { path: '/a' } }, denial);
  expect(ctx.lines()).toMatchObject([{ level: 'warn', event: 'tool.denied' }]);
  expect(readSecurityEvents(ctx)).toMatchObject(rows);
});

test.each([
  ['debug', 'at x'],
  ['info', undefined],
] as const)('at level %s the stack of an error is %s', (level, stack) => {
  const ctx = toolContext({ level });
  logToolError(ctx, CALL, { error: 'boom', stack: 'at x' });
  expect(ctx.lines()[0]?.detail.stack).toBe(stack);
});

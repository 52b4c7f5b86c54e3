import type { Locator } from 'playwright-core';
import { flushSessionIndex } from '../../../src/agent/sessions/session-index.ts';
import { Session } from '../../../src/agent/sessions/session.ts';
import { assistantMessage, userMessage } from '../../../src/common/message/record.ts';
import { getPaths } from '../../../src/platform/foundation/paths.ts';
import type { TempHome } from '../home.ts';
import { whenDone } from '../lifetime.ts';

/** The parts of a chat window that a user works with. */
export function chatIn(window: Locator) {
  const input = window.locator('.chat-dock .composer-input');
  const sid = async (): Promise<string> => {
    const id = await window.getAttribute('data-win-id');
    const found = await window
      .page()
      .waitForFunction((id) => shell.store.windows.find((win) => win.id === id)?.options.sid, id);
    return (await found.jsonValue()) ?? '';
  };
  const button = (name: string | RegExp) => window.getByRole('button', { name, exact: true });

  return {
    window,
    input,
    button,
    /** Waits until the window has a session. */
    sid,
    log: window.locator('.chat .cv-log'),
    questions: window.locator('.chat .cv-bubble'),
    replies: window.locator('.chat .cv-row.assistant > .cv-md'),
    queued: window.locator('.queue-body > p'),

    async say(text: string): Promise<void> {
      await sid();
      await input.fill(text);
      await input.press('Enter');
    },

    /** Waits for a reply with this text, and for the end of its turn. */
    async answered(text: string): Promise<void> {
      await window.locator('.chat .cv-row.assistant:has(.cv-actions)', { hasText: text }).last().waitFor();
      await window.locator('.chat .cv-log[aria-busy="false"]').waitFor();
    },

    async titleMenu(entry: string | RegExp): Promise<void> {
      await window.locator('[aria-haspopup="menu"].t-tool').last().click();
      await window.locator('.popup').getByText(entry).click();
    },
  };
}

/**
 * Stores a session of "Question 0", "Answer 0" and so on, each answer with `more` behind it. This process holds it until it
 * releases the lock.
 */
export function heldSession(home: TempHome, turns: number, more = ''): Session {
  const paths = getPaths(home.dataRoot);
  const session = new Session(paths, null, { model: 'test/model', channel: 'web' }).start();
  whenDone(() => flushSessionIndex(paths));
  for (let turn = 0; turn < turns; turn++) {
    session.addMessage(userMessage(`Question ${turn}`));
    session.addMessage(assistantMessage(`Answer ${turn}${more}`));
  }
  session.flushSync();
  // Sessions are listed by their last message, so the next one's must not be of the same millisecond.
  for (const now = Date.now(); Date.now() === now;);
  return session;
}

export function storedSession(home: TempHome, turns: number, more?: string): string {
  const session = heldSession(home, turns, more);
  session.releaseLock();
  return session.id;
}

/** An answer of the model that streams the paragraph `first`, and ends with `rest` only once it is released. */
export function heldAnswer(first: string, rest = '') {
  const { promise, resolve } = Promise.withResolvers<void>();
  async function* text() {
    // The agent holds an unfinished line back, in case it turns out to need masking.
    yield `${first}\n\n`;
    await promise;
    yield rest;
  }
  whenDone(() => resolve());
  return { text: text(), release: () => resolve() };
}

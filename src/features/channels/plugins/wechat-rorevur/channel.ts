/*
 * Runs a WeChat channel as a loop that binds an account through a scanned code while there are no
 * credentials, and otherwise asks the gateway for messages by long polling. A message goes from
 * poll to onMessage, which drops duplicates and keeps the peer's context token, then usually
 * through receive, which fetches its files, to dispatch, which has the answer sent by chatWith and
 * sendItem. Credentials, cursor, context tokens and seen ids are shared by these steps and stored
 * together by save. One abort signal ends the requests and pauses when the channel stops.
 */
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import { asList, asNumber, asRecord, asText, asTrimmed, type JsonObject } from '../../../../common/json.ts';
import { EVENTS } from '../../../../platform/foundation/log/events.ts';
import type { PluginContext } from '../../contract.ts';
import { createSerialQueues } from '../../host/serial-queues.ts';
import type { Channel } from '../shared/channel-plugin.ts';
import { keepTrying, pause } from '../shared/connection-loop.ts';
import { type Chat, createReplies } from '../shared/replies.ts';
import { isTimeout, sendFailure } from '../shared/requests.ts';
import { createSeenIds } from '../shared/seen-ids.ts';
import { linePieces } from '../shared/text-pieces.ts';
import {
  briefly,
  createGateway,
  gatewayError,
  hasCode,
  RATE_LIMITED,
  readCredentials,
  SESSION_EXPIRED,
} from './gateway.ts';
import { createLogin } from './login.ts';
import { createMedia, type MediaEntry } from './media.ts';

const LONG_POLL_MS = 35_000;
const LOGIN_PAUSE_MS = 30_000;
const POLL_RATE_LIMIT_BACKOFF_MS = 5000;
const SEND_RATE_LIMIT_RETRIES = 2;
const SEND_RATE_LIMIT_BACKOFF_MS = 2000;
const TYPING_TICKET_TTL_MS = 600_000;
const MAX_TEXT_BYTES = 3600;
const MAX_SEGMENTS = 4;
const SEGMENT_PAUSE_MS = 400;
const [MSG_TYPE_USER, MSG_TYPE_BOT] = [1, 2];
const MSG_STATE_FINISH = 2;

interface Content {
  text: string;
  medias: MediaEntry[];
  /** A voice message that the gateway could not write down. */
  hasUnheard: boolean;
}

/**
 * An answer without ret counts as a success unless errcode tells of an expired session. A rate
 * limit given only in errcode is not caught here, so callers test for that first.
 */
const isFailure = (answer: JsonObject) =>
  (answer.ret !== undefined && answer.ret !== 0) || hasCode(answer, SESSION_EXPIRED);

/**
 * Sorts the items of a message by their numeric type: texts and transcribed voices are joined line
 * by line, and images, files and videos are collected for download. Unknown types are skipped.
 */
function contentOf(items: unknown): Content {
  const content = { text: '', medias: [] as MediaEntry[], hasUnheard: false };
  const texts: string[] = [];
  function addMedia(kind: MediaEntry['kind'], { media, aeskey, file_name: name }: JsonObject): void {
    if (!media) return;
    content.medias.push({ kind, media: asRecord(media), topAeskey: asText(aeskey), fileName: asText(name) });
  }
  for (const each of asList(items)) {
    const item = asRecord(each);
    switch (item.type) {
      case 1:
        texts.push(asText(asRecord(item.text_item).text));
        break;
      case 2:
        addMedia('image', asRecord(item.image_item));
        break;
      case 3: {
        const heard = asText(asRecord(item.voice_item).text);
        texts.push(heard);
        // Stays true once a single voice came without text, whatever follows it.
        content.hasUnheard ||= !heard;
        break;
      }
      case 4:
        addMedia('file', asRecord(item.file_item));
        break;
      case 5:
        addMedia('video', asRecord(item.video_item));
        break;
      default:
        break;
    }
  }
  return { ...content, text: texts.filter(Boolean).join('\n').trim() };
}

/** The agent as a contact in WeChat: it binds itself to whoever scans its code, and then asks a gateway for messages. */
export function openWechat(ctx: PluginContext): Channel {
  const { t } = ctx;
  const stopping = new AbortController();
  const { signal } = stopping;
  const stored = ctx.state.get();
  // Undefined when the stored form lacks its token or address; the loop then starts with binding.
  let credentials = readCredentials(stored.creds);
  let cursor = asText(stored.buf);
  let pollMs = LONG_POLL_MS;
  // Whether the gateway has been told that polling begins. Errors and an expired session reset it,
  // so the next poll tells it again.
  let isPolling = false;
  /** The token that an answer to each peer has to carry. */
  const contextTokens = new Map(
    Object.entries(asRecord(stored.ctxTokens)).map(([peer, token]) => [peer, asText(token)]),
  );
  const seen = createSeenIds(stored.seen);
  // Kept in memory only; after a restart the tickets are fetched anew.
  const tickets = new Map<string, { ticket: string; at: number }>();
  const queues = createSerialQueues();

  const replies = createReplies('wechat-rorevur', ctx, signal);
  // Passed as a function, because the credentials change with binding and expiry while the gateway
  // object stays the same.
  const gateway = createGateway(ctx, () => credentials);
  const media = createMedia(ctx, gateway, signal);
  const login = createLogin(ctx, { gateway, replies, signal });

  function save(): void {
    const ctxTokens = Object.fromEntries(contextTokens);
    // Keeps only the last 500 ids, so the stored state does not grow without end.
    ctx.state.set({ creds: credentials ?? null, buf: cursor, ctxTokens, seen: seen.list().slice(-500) });
  }

  async function sendItem(peer: string, item: JsonObject): Promise<void> {
    // A rate-limited item is tried three times at most, with pauses of 2000 and 4000 ms in
    // between. The message is built anew each time, so every try has a fresh client_id and the
    // peer's latest context token.
    for (let retry = 1; ; retry++) {
      const msg = {
        from_user_id: '',
        to_user_id: peer,
        client_id: `ostrel-${randomUUID()}`,
        message_type: MSG_TYPE_BOT,
        message_state: MSG_STATE_FINISH,
        context_token: contextTokens.get(peer) ?? '',
        item_list: [item],
      };
      const answer = await gateway.post('sendmessage', { msg, base_info: gateway.baseInfo() }, { signal });
      const isLimited = hasCode(answer, RATE_LIMITED);
      if (!isLimited && !isFailure(answer)) return;
      // Other failures are thrown at once. A limit that outlasts the retries is thrown as
      // retryable, with a wait of 60 seconds noted on the error.
      if (!isLimited || retry > SEND_RATE_LIMIT_RETRIES || signal.aborted) throw gatewayError('sendmessage', answer);
      replies.report(`sendmessage rate limited: ${briefly(answer)}`);
      await pause(retry * SEND_RATE_LIMIT_BACKOFF_MS, signal);
    }
  }

  function chatWith(peer: string, repeat = true): Chat {
    // Each piece is insisted on by itself, so trouble with the third piece does not send the first
    // two again. Pushes turn this off, and their failure goes straight to the caller.
    const send = (work: () => Promise<void>) => (repeat ? replies.insist(work) : work());
    async function sayWithin(most: number, text: string): Promise<void> {
      for (const [index, piece] of linePieces(text, MAX_TEXT_BYTES, most, t('plugins.truncated')).entries()) {
        // So that they arrive in order.
        if (index > 0) await pause(SEGMENT_PAUSE_MS, signal);
        await send(() => sendItem(peer, { type: 1, text_item: { text: piece } }));
      }
    }
    return {
      say: (text) => sayWithin(MAX_SEGMENTS, text),
      // Not limited to four pieces as an answer is: a question cut short could not be judged by
      // the person who has to decide.
      ask: (question) => sayWithin(Infinity, question),
      // The item is made inside the work, so a repeated run prepares the file again.
      sendFile: (file) => send(async () => sendItem(peer, await media.itemFor(peer, file))),
    };
  }

  async function typingTicket(peer: string): Promise<string> {
    const known = tickets.get(peer);
    // A ticket serves for ten minutes, so most signs need no getconfig request first.
    if (known && Date.now() - known.at < TYPING_TICKET_TTL_MS) return known.ticket;
    const body = {
      ilink_user_id: peer,
      context_token: contextTokens.get(peer) ?? '',
      base_info: gateway.baseInfo(),
    };
    const ticket = asText((await gateway.post('getconfig', body, { ms: 10_000, signal })).typing_ticket);
    // An empty ticket is not kept; the next sign asks for one again.
    if (ticket) tickets.set(peer, { ticket, at: Date.now() });
    return ticket;
  }

  /** Shows or ends the sign that an answer is being written. Never fails, and nothing should wait for it. */
  async function setTyping(peer: string, isOn: boolean): Promise<void> {
    try {
      const ticket = await typingTicket(peer);
      if (!ticket) return;
      const body = { ilink_user_id: peer, typing_ticket: ticket, status: isOn ? 1 : 2, base_info: gateway.baseInfo() };
      await gateway.post('sendtyping', body, { ms: 10_000, signal });
    } catch {
      // The answer comes all the same.
    }
  }

  function dispatch(peer: string, text: string): void {
    async function answer(): Promise<void> {
      const shown = setTyping(peer, true);
      await replies.answer({ peer, text }, chatWith(peer));
      // In this order also when the answer was quicker than the sign, which would stay otherwise.
      void shown.then(() => setTyping(peer, false));
    }
    // The turn that asked still holds the peer's queue. A reply put behind it would wait for a
    // turn that is itself waiting for the reply, so it goes past the queue.
    void (replies.isAsking(peer) ? answer() : queues.run(peer, answer));
  }

  // Builds one text from the message and its files, such as the caption, then a line for each file
  // with its local path. A failed download costs only its own line. If nothing is left, no turn is
  // started.
  function receive(peer: string, text: string, medias: readonly MediaEntry[]): Promise<void> {
    return replies.inOrder(peer, async () => {
      const parts = [text];
      for (const entry of medias) {
        try {
          const path = await media.download(entry);
          const name = entry.fileName || basename(path);
          parts.push(
            entry.kind === 'image' ? t('plugins.imageReceived', { path }) : t('plugins.fileReceived', { name, path }),
          );
        } catch (error) {
          // Not waited for, since the next messages wait for this one.
          void replies.tellFileFailure(error, chatWith(peer).say);
        }
      }
      const whole = parts.filter(Boolean).join('\n');
      return whole ? () => dispatch(peer, whole) : undefined;
    });
  }

  /** Whether there was anything to remember. */
  function onMessage(message: JsonObject): boolean {
    if (message.message_type !== MSG_TYPE_USER) return false;
    // An unfinished one, such as a voice that is still being written down, comes again.
    if (message.message_state !== undefined && message.message_state !== MSG_STATE_FINISH) return false;
    const id = message.message_id ?? message.seq;
    // Taking the id also marks it as seen, so this has to follow the check for unfinished
    // messages: otherwise the finished form would be dropped as a duplicate. A message without a
    // usable id skips the check.
    if ((typeof id === 'string' || typeof id === 'number') && !seen.take(id)) return false;
    const peer = asTrimmed(message.from_user_id);
    // Nobody to answer, yet the id may have been marked just now, so the state has to be saved.
    if (!peer) return true;
    const token = asText(message.context_token);
    // Set before anything is dispatched, since the answer reads it from the map. An empty token
    // leaves the former one in place.
    if (token) contextTokens.set(peer, token);

    const { text, medias, hasUnheard } = contentOf(message.item_list);
    const [first] = medias;
    // Files of a peer who is not paired are not downloaded. A bare picture is passed on as
    // "[image]", so that the peer still gets a reply.
    if (first && !ctx.isPaired(peer)) dispatch(peer, text || `[${first.kind}]`);
    else if (first || text) void receive(peer, text, medias);
    else if (hasUnheard)
      chatWith(peer)
        .say(t('plugins.wechatVoiceNoText'))
        .catch(() => {});
    return true;
  }

  async function poll(): Promise<void> {
    if (!isPolling) {
      await gateway.post('msg/notifystart', { base_info: gateway.baseInfo() }, { signal }).catch(() => {});
      replies.logStep('polling', { baseUrl: credentials?.baseUrl });
      isPolling = true;
    }
    let answer: JsonObject;
    try {
      const body = { get_updates_buf: cursor, base_info: gateway.baseInfo() };
      // Waits five seconds longer than the gateway is expected to hold the request, at first 35 +
      // 5 = 40 seconds, so that a quiet poll normally ends with its answer and not with a timeout.
      answer = await gateway.post('getupdates', body, { ms: pollMs + 5000, signal });
    } catch (error) {
      // A timeout counts as a quiet poll: the cursor stays, and the loop simply asks again.
      if (isTimeout(error)) return;
      throw error;
    }
    // This and the rate limit come before the general check, which would throw for them as for an
    // ordinary failure.
    if (hasCode(answer, SESSION_EXPIRED)) {
      credentials = undefined;
      isPolling = false;
      // Stores the missing credentials as null, so a restart goes to binding as well.
      save();
      login.beginAnew();
      ctx.notify(t('plugins.wechatTitle'), t('plugins.wechatSessionExpired'), 'warning');
      return;
    }
    if (hasCode(answer, RATE_LIMITED)) {
      replies.report(`getupdates rate limited: ${briefly(answer)}`);
      // Returns normally after the pause, so the loop does not take the limit for a failure.
      return pause(POLL_RATE_LIMIT_BACKOFF_MS, signal);
    }
    if (isFailure(answer)) throw new Error(`getupdates: ${briefly(answer)}`);

    const wait = asNumber(answer.longpolling_timeout_ms);
    // The gateway may set the length of the next poll; a missing or zero value keeps the last one.
    if (wait > 0) pollMs = wait;
    // An empty cursor in the answer must not wipe out the known one, which would lose the place in
    // the stream.
    const next = asText(answer.get_updates_buf) || cursor;
    let hasChanged = next !== cursor;
    cursor = next;
    const messages = asList(answer.msgs).map(asRecord);
    if (messages.length > 0) {
      ctx.logger?.debug(EVENTS.plugin.message, {
        plugin: 'wechat-rorevur',
        step: 'getupdates',
        count: messages.length,
      });
    }
    // Every message has to be handled, so the loop does not stop at the first change. The batch is
    // then saved once, with cursor and seen ids together.
    for (const message of messages) if (onMessage(message)) hasChanged = true;
    if (hasChanged) save();
  }

  async function bind(): Promise<void> {
    if (!gateway.isKnown()) {
      login.tellUnknown();
      return pause(POLL_RATE_LIMIT_BACKOFF_MS, signal);
    }
    const outcome = await login.run();
    // The channel may have stopped during the login; nothing must be stored or announced then.
    if (signal.aborted) return;
    // Marked as fatal, whereas a failed login only pauses for 30 seconds before the next round
    // starts another.
    if (outcome === 'taken') throw sendFailure('the account is bound already', { fatal: true });
    if (outcome === 'failed') return pause(LOGIN_PAUSE_MS, signal);
    credentials = outcome;
    // The old cursor belongs to the former binding, so the new one starts without any.
    cursor = '';
    save();
    const { userId, accountId: account, baseUrl } = outcome;
    // Whoever scanned the code has both this desktop and the phone in hand.
    if (userId) ctx.pair(userId);
    replies.logStep('confirmed', { account, user: userId, baseUrl });
    ctx.notify(t('plugins.wechatTitle'), t('plugins.wechatBound', { user: userId || account }));
  }

  async function step(): Promise<void> {
    try {
      await (credentials ? poll() : bind());
    } catch (error) {
      // Makes the next successful round announce and log the polling again.
      isPolling = false;
      throw error;
    }
  }

  let hasGivenUp = false;
  void keepTrying(step, { signal, baseMs: 1000, onFailure: (error) => replies.report(error) }).then((error) => {
    // The loop ends with an error only when it gave up; after an ordinary stop there is none.
    hasGivenUp = error !== undefined;
  });

  return {
    info() {
      const isLost = hasGivenUp || !gateway.isKnown();
      if (!credentials)
        return { bound: false, bindingUrl: login.link(), advice: login.advice(), ...(isLost && { polling: 'failed' }) };
      const { accountId: account, userId: user, boundAt } = credentials;
      return { bound: true, account, user, boundAt };
    },
    async stop() {
      // Aborting comes first, to end the running poll and any pause. The farewell below therefore
      // goes without the signal, which would cancel it at once, and has five seconds of its own.
      stopping.abort();
      const body = { base_info: gateway.baseInfo() };
      if (credentials) await gateway.post('msg/notifystop', body, { ms: 5000 }).catch(() => {});
    },
    push: (peer, message) => replies.push(message, chatWith(peer, false)),
  };
}

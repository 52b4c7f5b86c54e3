import { renameSync, writeFileSync } from 'node:fs';
import { hostname } from 'node:os';
import { errorMessage } from '../../common/errors.ts';
import { genId } from '../../common/ids.ts';
import type { Interaction } from '../../common/interaction.ts';
import { asRecord } from '../../common/json.ts';
import type { LLMUsage } from '../../common/llm-usage.ts';
import type { Message } from '../../common/message/record.ts';
import { sanitizeToolSequence } from '../../common/message/tool-sequence.ts';
import type { PlanStep } from '../../common/plan.ts';
import { nowIso } from '../../common/time.ts';
import { reportWriteError } from '../../platform/foundation/json-file.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { ensureDir } from '../../platform/foundation/paths.ts';
import { countedText } from '../context/message-size.ts';
import { activeStepOf, createPlan } from '../plan.ts';
import { type EditOptions, SessionHistoryError, withLastQuestionEdited } from './edit.ts';
import {
  type Compaction,
  type EntryBody,
  entryLine,
  type InteractionWrite,
  isQuestion,
  mergeInteraction,
  metaSourceApp,
  type MetaValues,
  parseEntries,
  readSessionText,
  type SessionEntry,
  trimmedContent,
} from './entries.ts';
import { EntryWriter } from './entry-writer.ts';
import { isUnattendedChannel, isValidSessionId, sessionFile, type SessionPaths } from './files.ts';
import { HalfAnswer, takeHalfAnswer } from './half-answer.ts';
import { isSessionLocked, readSessionLock, removeSessionLock, writeSessionLock } from './lock.ts';
import { interactionHasRow, navigationOf, noteNavMessage } from './navigation.ts';
import { countUsage, replayEntries, SessionRecord } from './replay.ts';
import { replaceSessionIndexFromFile, updateSessionIndex } from './session-index.ts';
import { saveLatestSessionId } from './state-file.ts';
import { normalizeSessionTitle, sessionDisplayTitle } from './title.ts';

export type SessionLogger = Pick<Logger, 'info' | 'warn'> | null | undefined;
export type WorkspacePaths = SessionPaths & { workspaceRoot?: string };

export interface SessionOptions {
  id?: string;
  model?: string;
  channel?: string;
  /** "async" batches the entries of 100 ms into one write, off the event loop. */
  persist?: 'sync' | 'async';
}

/**
 * One conversation. Every change is mirrored to an append-only file that `load` replays.
 * A failed write is reported but never fails the operation: the turn goes on from memory.
 */
export class Session extends SessionRecord {
  readonly paths: WorkspacePaths;
  readonly id: string;
  readonly file: string;
  /** Names this object, not the process, in the lock file. */
  readonly lockOwner = genId('lock');
  logger: SessionLogger;
  persist: 'sync' | 'async';
  restored = false;
  locked = false;
  /** Lives in memory only: after a restart the model plans again. */
  plan: PlanStep[] | null = null;
  /** How long `load` took. */
  _loadMs: number | undefined;

  /** What is on the screen of an answer that is not stored yet. */
  readonly halfAnswer: HalfAnswer;
  readonly #writer: EntryWriter;
  #navigation = navigationOf([], []);
  /** The context as a replay counts it: unlike `messages`, it has no placeholder results and keeps orphaned ones. */
  #stored: Message[] = [];

  constructor(paths: WorkspacePaths, logger?: SessionLogger, options: SessionOptions = {}) {
    super();
    this.id = options.id || genId('sess');
    if (!isValidSessionId(this.id)) throw new Error(`invalid session id: ${this.id}`);
    this.paths = paths;
    this.logger = logger;
    this.model = options.model ?? '';
    this.channel = options.channel ?? '';
    this.persist = options.persist === 'async' ? 'async' : 'sync';
    this.workspaceRoot = paths.workspaceRoot ?? '';
    this.file = sessionFile(paths, this.id);
    this.halfAnswer = new HalfAnswer(paths, this.id);
    this.#writer = new EntryWriter(this.file, (error, lost) => this.#onWriteFailure(error, lost));
  }

  /** Restores a session from its file, without testing or taking its lock; null when there is none. */
  static load(paths: WorkspacePaths, logger: SessionLogger, id: string): Session | null {
    const started = Date.now();
    const text = readSessionText(paths, id);
    if (text === null) return null;
    const session = new Session(paths, logger, { id });
    session.restored = true;
    session.#replay(parseEntries(text));
    for (const interaction of session.interactions.values()) {
      // Whoever was waiting for the answer is gone.
      if (interaction.status !== 'pending') continue;
      interaction.status = 'expired';
      session.#append({ type: 'interaction', interaction: { id: interaction.id, status: 'expired' } });
    }
    session._loadMs = Date.now() - started;
    return session;
  }

  /** A `transient` session does not become the latest one. */
  start({ transient = false } = {}): this {
    this.#open('start', { transient });
    this.logger?.info(EVENTS.session.start, { id: this.id, model: this.model });
    return this;
  }

  /** Callers test the lock first, and `steal` it only at the user's request. */
  resume({ steal = false } = {}): this {
    this.#open('resume', { steal });
    const half = takeHalfAnswer(this.paths, this.id, this.model);
    if (half && this.messages.at(-1)?.role !== 'assistant') this.addMessage(half);
    this.logger?.info(EVENTS.session.resume, { id: this.id, model: this.model, messages: this.messages.length });
    return this;
  }

  acquireLock({ steal = false } = {}): boolean {
    const { paths, id, lockOwner: owner, workspaceRoot } = this;
    if (!steal && isSessionLocked(paths, id, { owner })) return false;
    const now = nowIso();
    const holder = { pid: process.pid, hostname: hostname(), owner };
    writeSessionLock(paths, id, { ...holder, workspaceRoot, startedAt: now, updatedAt: now });
    this.locked = true;
    return true;
  }

  /** A lock that someone has stolen meanwhile stays theirs. */
  releaseLock(): void {
    if (readSessionLock(this.paths, this.id)?.owner !== this.lockOwner) return;
    removeSessionLock(this.paths, this.id);
    this.locked = false;
  }

  setModel(model = ''): void {
    this.model = model;
    this.appendMeta('model', { model });
  }

  /** An empty `override` returns to the global workspace. Gives the effective one. */
  setWorkspace(override: string, effective = ''): string {
    const workspaceRoot = effective || this.workspaceRoot;
    this.workspaceOverride = override;
    this.workspaceRoot = workspaceRoot;
    this.appendMeta('workspace', { workspaceRoot: override, effective: workspaceRoot });
    const lock = this.locked ? readSessionLock(this.paths, this.id) : null;
    if (lock?.owner === this.lockOwner) {
      writeSessionLock(this.paths, this.id, { ...lock, workspaceRoot, updatedAt: nowIso() });
    }
    this.logger?.info(EVENTS.session.workspace, { id: this.id, workspaceRoot, override });
    return workspaceRoot;
  }

  setKnowledge(ids: readonly string[]): string[] {
    this.knowledge = [...new Set(ids.map((id) => id.trim()).filter(Boolean))];
    this.appendMeta('knowledge', { ids: this.knowledge });
    this.logger?.info(EVENTS.session.knowledge, { id: this.id, ids: this.knowledge });
    return this.knowledge;
  }

  /** The first app wins. Gives the stored app's id. */
  setSourceApp(app: { id?: string; title?: string } | null | undefined): string {
    const source = metaSourceApp(app);
    if (!this.sourceAppId && source.id) {
      this.sourceAppId = source.id;
      this.sourceAppTitle = source.title;
      this.appendMeta('sourceApp', source);
    }
    return this.sourceAppId;
  }

  setTitle(title: string): string {
    this.title = normalizeSessionTitle(title);
    this.appendMeta('title', { title: this.title });
    this.logger?.info(EVENTS.session.title, { id: this.id, title: this.title });
    return this.title;
  }

  /** The newest text in the user's role, notices included. */
  lastUserMessageText(): string {
    const last = this.messages.findLast((message) => message.role === 'user' && trimmedContent(message));
    return last ? trimmedContent(last) : '';
  }

  /** The newest message that the user typed. */
  lastUserMessage(): Message | null {
    return this.messages.findLast(isQuestion) ?? null;
  }

  displayTitle(fallbackLastUserMessage = '', defaultTitle = ''): string {
    const lastUserMessage = fallbackLastUserMessage || this.lastUserMessageText();
    return sessionDisplayTitle({ title: this.title, lastUserMessage, defaultTitle });
  }

  addMessage<M extends Message>(message: M): M {
    this.messages.push(message);
    this.#stored.push(message);
    this.#append({ type: 'message', message });
    noteNavMessage(this.#navigation, message);
    if (message.role === 'assistant') this.halfAnswer.clear();
    return message;
  }

  appendInteraction(patch: InteractionWrite): Interaction | null {
    if (!patch.id) return null;
    const hadRow = interactionHasRow(this.interactions.get(patch.id));
    const merged = mergeInteraction(this.interactions, patch, patch.ts || nowIso());
    this.#append({ type: 'interaction', interaction: { ...patch } });
    if (!hadRow && interactionHasRow(merged)) this.#navigation.viewCount++;
    return merged;
  }

  updateInteraction(id: string, patch: Omit<InteractionWrite, 'id'>): Interaction | null {
    return this.appendInteraction({ ...patch, id });
  }

  addUsage(usage: LLMUsage | null | undefined): void {
    if (!usage) return;
    countUsage(this, usage);
    this.#append({ type: 'usage', usage });
  }

  estimatedTokens(): number {
    const chars = this.messages.reduce((sum, message) => sum + countedText(message).length, this.summary.length);
    return Math.ceil(chars / 4);
  }

  /** Prefers what the last call measured: the estimate runs far too low on Chinese text. */
  usedContextTokens(): number {
    const { promptTokens, completionTokens, totalTokens } = this.lastUsage ?? {};
    const measured = [(promptTokens || 0) + (completionTokens || 0), totalTokens || 0];
    return measured.find((tokens) => tokens > 0) ?? this.estimatedTokens();
  }

  /** Trims the context to `recent`; `addCompaction` then makes that last. */
  replaceRecent(recent: Message[]): void {
    this.messages = recent;
    this.lastUsage = null;
  }

  /**
   * Records a compaction whose `summary` and `replaceRecent` the caller has already applied.
   * The entry counts the stored messages before the first kept one, since that is the list a replay trims.
   */
  addCompaction({ summary, replaced, replace = false }: Omit<Compaction, 'replace'> & { replace?: boolean }): void {
    const kept = new Set(this.messages.map((message) => message.id || message));
    const firstKept = this.#stored.findIndex((message) => kept.has(message.id || message));
    const trimmed = firstKept < 0 ? this.#stored.length : firstKept;
    if (this.#append({ type: 'compaction', summary, replaced: trimmed, replace })) this.#stored.splice(0, trimmed);
    this.logger?.info(EVENTS.session.compact, { id: this.id, replaced });
  }

  /** Answers the tool calls that an interruption left open, in memory only. */
  reconcile(): Message[] {
    this.messages = sanitizeToolSequence(this.messages);
    return this.messages;
  }

  /** An empty list changes nothing and gives null. */
  setPlan(steps: Parameters<typeof createPlan>[0]): PlanStep[] | null {
    if (steps.length === 0) return null;
    this.plan = createPlan(steps);
    return this.plan;
  }

  get activeStep(): PlanStep | null {
    return activeStepOf(this.plan);
  }

  clearPlan(): void {
    this.plan = null;
  }

  get navUsers() {
    return this.#navigation.navUsers;
  }

  get navFiles() {
    return this.#navigation.navFiles;
  }

  get diskViewCount(): number {
    return this.#navigation.viewCount;
  }

  /** Where the rows that a client is shown stand in the full history. Reads no file. */
  historyNavState(history: readonly unknown[] = []) {
    // A placeholder result has a row on the screen but none in the file: counting it would make paging skip a row.
    const stored = new Set(this.#stored);
    const placeholders = new Set<unknown>(
      this.messages.filter((message) => message.role === 'tool' && !stored.has(message)).map(({ id }) => id),
    );
    const shown = history.filter((row) => !placeholders.has(asRecord(row).id)).length;
    const before = Math.max(0, this.diskViewCount - shown);
    return {
      historyHasMore: before > 0,
      historyBeforeCursor: before || null,
      userNav: this.navUsers,
      fileNav: this.navFiles,
    };
  }

  /**
   * Replaces the last question and forgets what followed it; no turn may be running.
   * A refusal (`SessionHistoryError`) or a failed write leaves file and memory as they were.
   */
  async replaceLastUser(newContent: string, options: EditOptions = {}): Promise<{ kept: number; dropped: number }> {
    const content = newContent.trim();
    if (!content) throw new SessionHistoryError('edit_content_empty');
    await this.flush();
    // Entries may have arrived during the wait; from here on nothing comes between reading and renaming.
    this.flushSync();

    const before = parseEntries(readSessionText(this.paths, this.id) ?? '');
    const { entries, userId } = withLastQuestionEdited(before, content, options);
    const draft = `${this.file}.tmp`;
    writeFileSync(draft, entries.map(entryLine).join(''), { mode: 0o600, flush: true });
    renameSync(draft, this.file);

    this.#replay(entries);
    replaceSessionIndexFromFile(this.paths, this.id);
    const dropped = before.length - entries.length;
    this.logger?.info(EVENTS.session.edit, { id: this.id, userId, dropped });
    return { kept: this.messages.length, dropped };
  }

  appendMeta<Key extends keyof MetaValues>(key: Key, value: MetaValues[Key]): void {
    this.#append({ type: 'meta', key, value });
  }

  /** Settles when every entry so far is on disk. */
  flush(): Promise<void> {
    return this.#writer.flush();
  }

  flushSync(): void {
    this.#writer.flushSync();
  }

  /** Takes the session out of the flush at exit. It writes nothing, so flush first. */
  disposePersist(): void {
    this.#writer.dispose();
  }

  #open(key: 'start' | 'resume', { steal = false, transient = false }): void {
    const { paths, id, model, workspaceRoot, channel } = this;
    ensureDir(paths.sessions);
    this.acquireLock({ steal });
    this.appendMeta(key, { model, workspaceRoot, channel });
    if (!transient && !isUnattendedChannel(channel)) saveLatestSessionId(paths, id, workspaceRoot);
  }

  #replay(entries: readonly SessionEntry[]): void {
    const start = { model: this.model, channel: this.channel, workspaceRoot: this.paths.workspaceRoot ?? '' };
    const { record, history } = replayEntries(entries, start);
    Object.assign(this, record);
    this.#stored = record.messages;
    this.#navigation = navigationOf(history, record.interactions.values());
    this.clearPlan();
    this.reconcile();
  }

  /** False when the entry is known to be lost. */
  #append(body: EntryBody): boolean {
    const entry = { ...body, ts: nowIso() };
    const buffered = this.persist === 'async';
    if (buffered) this.#writer.enqueue(entry);
    else if (!this.#writer.write(entry)) return false;
    try {
      updateSessionIndex(this.paths, this.id, entry, { buffered });
    } catch {
      // The index is only a cache of the session files, and a rebuild makes up for what it missed.
    }
    return true;
  }

  #onWriteFailure(error: unknown, lost: SessionEntry[]): void {
    const lostMessages = new Set(lost.flatMap((entry) => (entry.type === 'message' ? [entry.message] : [])));
    this.#stored = this.#stored.filter((message) => !lostMessages.has(message));
    this.logger?.warn(EVENTS.session.writeFailed, { id: this.id, entries: lost.length, error: errorMessage(error) });
    reportWriteError(error, this.file, 'append');
  }
}

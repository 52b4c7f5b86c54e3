import { randomUUID } from 'node:crypto';
import { machine, release } from 'node:os';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import type { DiagnosticBuffer, DiagnosticSnapshot, UpdatePhase } from './diagnostics.ts';
import { DesktopSupportError } from './error.ts';
import { type FeedbackImage, feedbackImages, type NormalizeImage } from './images.ts';
import { redactFeedback } from './redaction.ts';
import { feedbackAuthorization, gatewayServiceURL, type ServiceCredential } from './services.ts';

/** What goes to the maker, and what the user sees before it does. */
export interface FeedbackPayload {
  id: string;
  images: FeedbackImage[];
  description: string;
  diagnostics: Record<string, string>;
  diagnosticBundle?: DiagnosticSnapshot & {
    format: 1;
    machine: string;
    packaged: boolean;
    uptimeSeconds: number;
    memoryMB: number;
    updatePhase: UpdatePhase;
  };
}

export interface FeedbackReceipt {
  ticketId: string;
}

interface FeedbackDraft {
  id: string;
  payload: FeedbackPayload;
  endpoint: string;
  expires: number;
  pending?: Promise<FeedbackReceipt>;
  receipt?: FeedbackReceipt;
}

export interface FeedbackOptions {
  version: string;
  platform: string;
  arch: string;
  packaged: boolean;
  runtime: Partial<Record<string, string>>;
  diagnostics: DiagnosticBuffer;
  normalizeImage?: NormalizeImage;
  fetchImpl: typeof fetch;
  logger?: Pick<Logger, 'info'>;
  now: () => number;
  getService: () => { feedbackURL: string; credential: ServiceCredential | null };
  getUpdatePhase: () => UpdatePhase;
}

const DRAFT_LIFE_MS = 15 * 60_000;
const SUBMIT_TIMEOUT_MS = 30_000;
const MAX_RECEIPT_BYTES = 16_384;

/** Reports to the maker. Nothing is sent that the user has not been shown, nor to another place than was shown. */
export function createFeedback(options: FeedbackOptions) {
  const { version, platform, arch, packaged, runtime, diagnostics, normalizeImage, fetchImpl, logger, now } = options;
  const drafts = new WeakMap<object, FeedbackDraft>();

  function feedbackEndpoint(): string {
    const { feedbackURL, credential } = options.getService();
    return gatewayServiceURL(feedbackURL, credential?.baseURL);
  }

  async function preview(owner: object, args: JsonObject) {
    if (drafts.get(owner)?.pending) throw new DesktopSupportError('busy');
    const description = asText(args.description).trim();
    if (description.length < 5 || description.length > 10_000) throw new DesktopSupportError('invalidFeedback');

    const id = randomUUID();
    const payload: FeedbackPayload = {
      id,
      images: await feedbackImages(args.images, normalizeImage),
      description: redactFeedback(description),
      diagnostics: {
        appVersion: version,
        platform,
        arch,
        osVersion: release(),
        host: runtime.host ?? '',
        node: runtime.node ?? '',
        browser: runtime.browser ?? '',
      },
      ...(args.includeDiagnostics === true && { diagnosticBundle: bundle() }),
    };
    const endpoint = feedbackEndpoint();
    // Encoding the pictures takes a moment, in which an earlier draft may have been sent off.
    if (drafts.get(owner)?.pending) throw new DesktopSupportError('busy');
    drafts.set(owner, { id, payload, endpoint, expires: now() + DRAFT_LIFE_MS });
    return { id, payload, destination: endpoint };
  }

  function bundle(): NonNullable<FeedbackPayload['diagnosticBundle']> {
    return {
      format: 1,
      ...diagnostics.snapshot(),
      machine: machine(),
      packaged,
      uptimeSeconds: Math.floor(process.uptime()),
      memoryMB: Math.round(process.memoryUsage.rss() / 2 ** 20),
      updatePhase: options.getUpdatePhase(),
    };
  }

  function submit(owner: object, { id, confirmed }: JsonObject): Promise<FeedbackReceipt> | FeedbackReceipt {
    const draft = drafts.get(owner);
    if (!draft || draft.id !== id || confirmed !== true || draft.expires < now()) {
      throw new DesktopSupportError('previewRequired');
    }
    if (draft.receipt) return draft.receipt;
    if (draft.pending) return draft.pending;
    if (!draft.endpoint) throw new DesktopSupportError('notConfigured');
    if (feedbackEndpoint() !== draft.endpoint) throw new DesktopSupportError('previewRequired');

    draft.pending = send(draft).finally(() => (draft.pending = undefined));
    return draft.pending;
  }

  async function send(draft: FeedbackDraft): Promise<FeedbackReceipt> {
    const { id, payload, endpoint: url } = draft;
    const exchange = { kind: 'desktop_feedback', url, method: 'POST' };
    const authorization = feedbackAuthorization(url, options.getService().credential);
    const since = now();
    logger?.info(EVENTS.fetch.request, exchange);
    try {
      const response = await fetchImpl(url, {
        method: 'POST',
        redirect: 'error',
        signal: AbortSignal.timeout(SUBMIT_TIMEOUT_MS),
        headers: {
          'Content-Type': 'application/json',
          'Idempotency-Key': id,
          ...(authorization && { Authorization: authorization }),
        },
        body: JSON.stringify(payload),
      });
      logger?.info(EVENTS.fetch.response, { ...exchange, status: response.status, ms: now() - since });
      const reply = await readReceipt(response);
      if (!response.ok) throw new Error(`HTTP ${response.status}`);
      draft.receipt = receiptIn(reply);
      logger?.info(EVENTS.desktop.feedbackSubmitted, { id });
      return draft.receipt;
    } catch (error) {
      logger?.info(EVENTS.fetch.error, { ...exchange, ms: now() - since });
      throw new DesktopSupportError('feedbackFailed', { cause: error });
    }
  }

  return { preview, submit };
}

async function readReceipt({ body }: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop ends the stream.
  for await (const chunk of body ?? []) {
    size += chunk.length;
    if (size > MAX_RECEIPT_BYTES) throw new Error('The receipt is too long');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString();
}

function receiptIn(reply: string): FeedbackReceipt {
  const { ok, ticketId } = asRecord(JSON.parse(reply));
  if (ok !== true || typeof ticketId !== 'string' || !/^[\w.-]{1,128}$/.test(ticketId)) throw new Error('No receipt');
  return { ticketId };
}

import { errorMessage } from '../../../common/errors.ts';
import { asText, type JsonObject } from '../../../common/json.ts';
import type { EventFrame } from '../../../common/protocol/frames.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { Logger } from '../../../platform/foundation/log/logger.ts';
import { isEmbeddedNode } from '../../../platform/foundation/process/runtime-probe.ts';
import { ensurePtyLibrary } from '../pty-install.ts';
import { bundledPtyInfo } from '../pty-library.ts';
import type { LaunchOptions } from './launch.ts';

type NoticeMeta = Record<'category' | 'source' | 'priority' | 'channel', string>;

export interface RequestOptions extends Pick<LaunchOptions, 'paths' | 'isEmbedded'> {
  logger?: Logger;
  runInvoke?: (name: string, args: unknown, caller: { app: string }) => Promise<unknown>;
  notify?: (title: string, body: string, type: string, meta: NoticeMeta) => void;
}

interface Requester {
  name: string;
  ptyPrefix: string;
  /** To the clients that held a channel when the request came. */
  tell: (event: EventFrame) => void;
}

/** Carries out what a service asks of the host, and gives the reply's `data`. */
export type AnswerRequest = (from: Requester, request: JsonObject) => Promise<unknown>;

export function createRequests(options: RequestOptions, t: Translate): AnswerRequest {
  const { paths, logger, runInvoke, notify, isEmbedded = isEmbeddedNode } = options;

  const ops: Record<string, (from: Requester, request: JsonObject) => unknown> = {
    async ensure_pty({ name, ptyPrefix, tell }) {
      try {
        if (!isEmbedded()) {
          await ensurePtyLibrary(paths.root, (progress) => tell({ e: 'service_pty_progress', name, ...progress }), t);
        } else if (!bundledPtyInfo(ptyPrefix)) {
          throw new Error(t('services.ptyBundledMissing'));
        }
      } catch (error) {
        tell({ e: 'service_error', name, error: errorMessage(error) });
        throw error;
      }
    },

    log({ name }, { message, body }) {
      logger?.info('service.log', { name, message: asText(message) || asText(body) });
    },

    notify({ name }, { title, body, type, category, source, priority, channel }) {
      notify?.(asText(title) || name, asText(body), asText(type) || 'info', {
        category: asText(category) || 'app',
        source: asText(source) || name,
        priority: asText(priority) || (type === 'error' ? 'high' : 'normal'),
        channel: asText(channel),
      });
    },

    invoke({ name: app }, { name, args }) {
      if (!runInvoke) throw new Error('invoke not available');
      return runInvoke(asText(name), args ?? {}, { app });
    },
  };

  return async (from, request) => {
    const op = asText(request.op);
    if (!Object.hasOwn(ops, op)) throw new Error(`unknown ostrel op: ${op}`);
    return ops[op]?.(from, request);
  };
}

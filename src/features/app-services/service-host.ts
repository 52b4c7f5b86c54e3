import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { codedError, errorMessage, hasErrorCode } from '../../common/errors.ts';
import { asText, type JsonObject } from '../../common/json.ts';
import type { EventFrame } from '../../common/protocol/frames.ts';
import { DENIED } from '../../common/protocol/request.ts';
import type { I18n, Translate } from '../../platform/foundation/i18n/i18n.ts';
import { type LaunchOptions, launchService, SERVICE_FILE, type ServiceApp } from './host/launch.ts';
import { createRequests, type RequestOptions } from './host/requests.ts';
import { type ServiceProcess, superviseService } from './host/service-process.ts';

interface Connection {
  readonly closed: boolean;
}

export interface ServiceHostOptions<Client> extends LaunchOptions, RequestOptions {
  /** The apps whose services the client may use. */
  getApps: (client: Client) => readonly ServiceApp[];
  send: (client: Client, event: EventFrame) => void;
  getI18n?: () => I18n;
  /** Asked before an app's service is started. */
  mayStart?: (client: Client, app: ServiceApp) => boolean | Promise<boolean>;
}

export type ServiceHost<Client extends Connection> = ReturnType<typeof createServiceHost<Client>>;

/** Runs the apps' `service.js`, one process for each app, from its first channel until a while after its last. */
export function createServiceHost<Client extends Connection>(options: ServiceHostOptions<Client>) {
  const { logger, send, getApps, getI18n, mayStart = () => true } = options;
  const t: Translate = (key, ...vars) => getI18n?.().t(key, ...vars) ?? key;
  const answerRequest = createRequests(options, t);
  const processes = new Map<string, ServiceProcess<Client>>();

  async function processOf(name: string, client: Client): Promise<ServiceProcess<Client>> {
    const app = getApps(client).find((each) => each.name === name && each.hasService);
    if (!app) throw new Error(`service not found: ${name}`);
    if (!existsSync(join(app.dir, SERVICE_FILE))) throw new Error(`${SERVICE_FILE} missing: ${name}`);
    if (!processes.has(name) && !(await mayStart(client, app))) {
      throw codedError(DENIED, t('services.notAllowed', { name }));
    }
    // Another channel may have started it in the meantime.
    return processes.get(name) ?? start(app);
  }

  function start(app: ServiceApp): ServiceProcess<Client> {
    // One that ends late must leave its successor alone.
    const onGone = () => processes.get(app.name) === started && processes.delete(app.name);
    const launched = launchService(app, options, t);
    const started: ServiceProcess<Client> = superviseService(app.name, launched, {
      logger,
      send,
      answerRequest,
      onGone,
    });
    processes.set(app.name, started);
    return started;
  }

  /** A channel answers only to the client that opened it. */
  function behind(client: Client, channelId: string): ServiceProcess<Client> | undefined {
    return processes.values().find(({ channels }) => channels.get(channelId) === client);
  }

  return {
    async open(client: Client, request: JsonObject): Promise<void> {
      const { args } = request;
      const name = asText(request.name);
      const reqId = asText(request.reqId);
      try {
        const service = await processOf(name, client);
        await service.ready;
        if (!client.closed) service.openChannel(client, typeof args === 'object' && args ? args : {}, reqId);
      } catch (error) {
        const denied = hasErrorCode(error, DENIED) && { denied: true };
        send(client, { e: 'service_error', reqId, name, error: errorMessage(error), ...denied });
      }
    },

    send(client: Client, { channelId, data, encoding }: JsonObject): void {
      const ch = asText(channelId);
      const d = encoding === 'utf8' ? Buffer.from(asText(data)).toString('base64') : asText(data);
      behind(client, ch)?.write({ t: 'data', ch, enc: 'b64', d });
    },

    ctrl(client: Client, { op: _op, reqId: _reqId, channelId, ...fields }: JsonObject): void {
      const ch = asText(channelId);
      behind(client, ch)?.write({ ...fields, t: 'ctrl', ch });
    },

    close(client: Client, { channelId }: JsonObject): void {
      const ch = asText(channelId);
      behind(client, ch)?.closeChannel(ch);
    },

    onConnClose(client: Client): void {
      for (const service of processes.values()) {
        for (const [ch, owner] of service.channels) if (owner === client) service.closeChannel(ch);
      }
    },

    list: () =>
      [...processes.values()].map(({ name, pid, channels, stopping }) => ({
        name,
        pid,
        channels: channels.size,
        stopping,
      })),

    stop(name: string): { ok: true } | { ok: false; notFound: true } {
      const service = processes.get(name);
      service?.stop('user');
      return service ? { ok: true } : { ok: false, notFound: true };
    },

    shutdown(): void {
      for (const service of processes.values()) service.stop('shutdown');
    },
  };
}

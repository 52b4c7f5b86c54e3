import { asText, type JsonObject } from '../../../common/json.ts';
import {
  createUpdates,
  normalizeChannel,
  type ReleaseChannel,
  type UpdateOptions,
  type UpdateState,
} from '../updates/updates.ts';
import { createDiagnosticBuffer } from './diagnostics.ts';
import { DesktopSupportError } from './error.ts';
import { createFeedback, type FeedbackOptions } from './feedback.ts';
import type { ServiceCredential } from './services.ts';

/** Where the services are. An empty address means that there is none. */
export interface DesktopServiceSettings {
  feedbackURL: string;
  updateBaseURL: string;
  /** That of the signed-in gateway account. */
  credential: ServiceCredential | null;
}

type Shared = 'getService' | 'getUpdatePhase' | 'channel';

export interface DesktopSupportOptions extends Partial<Omit<FeedbackOptions & UpdateOptions, Shared>> {
  kernelVersion?: string;
  /** The release channel that the installed package belongs to. */
  buildChannel?: string;
  defaults?: Partial<DesktopServiceSettings>;
  /** Read for every operation, and laid over the defaults. */
  getConfig?: () => Partial<DesktopServiceSettings>;
}

export interface DesktopSupportStatus {
  version: string;
  kernelVersion: string;
  platform: string;
  arch: string;
  feedbackConfigured: boolean;
  updateConfigured: boolean;
  updateSupported: boolean;
  channel: ReleaseChannel;
  buildChannel: ReleaseChannel;
  update: UpdateState;
}

/** What only the desktop application offers the shell: feedback to the maker, and its own updates. */
export function createDesktopSupport(options: DesktopSupportOptions = {}) {
  const { kernelVersion = '', buildChannel, defaults, getConfig = () => ({}) } = options;
  const { now = Date.now, platform = process.platform, arch = process.arch, version = '' } = options;
  const channel = normalizeChannel(buildChannel) || 'stable';
  let disposed = false;

  const getService = (): DesktopServiceSettings => ({
    feedbackURL: '',
    updateBaseURL: '',
    credential: null,
    ...defaults,
    ...getConfig(),
  });
  const shared = {
    packaged: false,
    fetchImpl: fetch,
    ...options,
    version,
    platform,
    arch,
    now,
    getService,
  };
  const updates = createUpdates({
    systemVersion: '',
    prepareInstall: async () => {},
    recoverInstall: async () => {},
    ...shared,
    channel,
  });
  const feedback = createFeedback({
    runtime: process.versions,
    diagnostics: createDiagnosticBuffer({ now }),
    ...shared,
    getUpdatePhase: () => updates.state().phase,
  });

  function status(): DesktopSupportStatus {
    const { feedbackURL, updateBaseURL } = getService();
    return {
      version,
      kernelVersion,
      platform,
      arch,
      feedbackConfigured: feedbackURL !== '',
      updateConfigured: updateBaseURL !== '',
      updateSupported: updates.supported,
      channel,
      buildChannel: channel,
      update: updates.state(),
    };
  }

  /** Carries out a step of an update, and tells what has become of it. */
  const step = (work: (args: JsonObject) => unknown) => async (_owner: object, args: JsonObject) => {
    await work(args);
    return status();
  };
  const actions = new Map<string, (owner: object, args: JsonObject) => unknown>([
    ['status', status],
    ['preview', feedback.preview],
    ['submit', feedback.submit],
    ['check', step(updates.check)],
    ['download', step(updates.download)],
    ['install', step(updates.install)],
  ]);

  return {
    status,
    async handle(owner: object, args: JsonObject): Promise<unknown> {
      if (disposed) throw new DesktopSupportError('unsupported');
      const action = actions.get(asText(args.action));
      if (!action) throw new DesktopSupportError('invalidAction');
      return action(owner, args);
    },
    dispose() {
      disposed = true;
      updates.dispose();
    },
  };
}

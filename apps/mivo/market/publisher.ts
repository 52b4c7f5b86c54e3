import { computed, onScopeDispose, reactive, ref } from 'vue';
import type { ProviderChoice, PublishProvider } from '../../../src/common/market.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';

export type Publisher = ReturnType<typeof createPublisher>;

const REASONS = { not_kessam: 'provNotKessam', no_key: 'provNoKey', bad_key: 'provBadKey' } as const;

/** How the market is set up, and the key under which the user publishes. */
export function createPublisher({ request }: Shell, t: Text) {
  const cfg = reactive({
    configured: false,
    hasKey: false,
    publishProviders: [] as PublishProvider[],
    providerChoices: [] as ProviderChoice[],
    publishProvider: '',
  });
  /** Why the server could not be asked. */
  const failure = ref('');
  const isLoaded = ref(false);
  const keyProbe = reactive({ checking: false, invalid: false, error: '' });
  let latest = 0;
  onScopeDispose(() => latest++);

  const keySelected = computed(() => cfg.hasKey && (cfg.publishProviders.length <= 1 || cfg.publishProvider !== ''));
  const publishExtra = () => (cfg.publishProvider ? { publishProvider: cfg.publishProvider } : {});

  async function loadConfig(): Promise<void> {
    try {
      const answer = await request('market_config');
      const { configured, hasKey, publishProviders, providerChoices, defaultProvider } = answer;
      const isKnown = publishProviders.some(({ id }) => id === cfg.publishProvider);
      const only = publishProviders.length === 1 ? (publishProviders[0]?.id ?? '') : '';
      const publishProvider = isKnown ? cfg.publishProvider : defaultProvider || only;
      Object.assign(cfg, { configured, hasKey, publishProviders, providerChoices, publishProvider });
      failure.value = '';
      isLoaded.value = true;
    } catch (error) {
      failure.value = errorMessage(error);
    }
  }

  /** A revoked key should show before a long form has been filled in. Only the market's own refusal counts. */
  async function verifyPublishKey(): Promise<void> {
    const current = ++latest;
    const settle = (invalid: boolean, error: string) =>
      current === latest && Object.assign(keyProbe, { checking: false, invalid, error });
    if (!cfg.configured || !keySelected.value) {
      settle(false, '');
      return;
    }
    keyProbe.checking = true;
    await request('market_verify_key', publishExtra(), { timeoutMs: 20_000 }).then(
      ({ invalid, error = '' }) => settle(invalid, invalid ? error : ''),
      () => settle(false, ''),
    );
  }

  return {
    cfg,
    failure,
    isLoaded,
    keyProbe,
    keySelected,
    canPublish: computed(() => keySelected.value && !keyProbe.invalid),
    publishExtra,
    loadConfig,
    verifyPublishKey,
    async setPublishProvider(id: string): Promise<void> {
      cfg.publishProvider = id;
      await verifyPublishKey();
    },
    providerLabel({ label, eligible, reason }: ProviderChoice): string {
      return eligible || !reason ? label : `${label} — ${t(REASONS[reason])}`;
    },
  };
}

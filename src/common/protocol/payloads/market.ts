import type { DescribedProblem } from '../../app-check.ts';
import type { JsonObject } from '../../json.ts';
import type {
  InstalledApp,
  ListingOverride,
  MarketMeta,
  MarketProgress,
  MarketStatus,
  ProviderChoice,
  PublishMode,
  PublishProvider,
  Screenshot,
} from '../../market.ts';
import type { NoPayload } from '../payload.ts';

interface AsPublisher {
  /** The provider whose key to use. It may be left out while only one can publish. */
  publishProvider?: string;
}

/** The client's name for a long op, by which any connection may cancel it. It defaults to the `reqId`. */
interface Operation {
  operationId: string;
}

/** A market op reports its failure in its own reply. */
type OrError<Reply> = (Reply & { error?: undefined }) | ({ error: string } & { [Field in keyof Reply]?: undefined });

/** The market's own fields, unchecked. */
interface AppListing {
  items?: unknown;
  apps?: unknown;
}

export interface MarketOps {
  market_config: NoPayload;
  market_search: { q?: string; category?: string; page?: number };
  market_get: { id: string };
  market_mine: AsPublisher;
  market_verify_key: AsPublisher;
  market_status: { id: string } & AsPublisher;
  market_preflight: { id: string; override?: ListingOverride } & AsPublisher;
  market_submit: { id: string; override?: ListingOverride; screenshots?: Screenshot[] } & AsPublisher &
    Partial<Operation>;
  market_submit_cancel: Operation;
  market_install: { id: string; version?: string } & Partial<Operation>;
  market_install_cancel: Operation;
}

export interface MarketEvents {
  market_config: {
    enabled: boolean;
    configured: boolean;
    hasKey: boolean;
    publishProviders: PublishProvider[];
    providerChoices: ProviderChoice[];
    defaultProvider: string;
  };
  market_search: OrError<AppListing>;
  /** `app` is null when the market has none of that id. */
  market_get: OrError<{ app: JsonObject | null }>;
  market_mine: OrError<AppListing>;
  /** `invalid` only when the market has refused the key. */
  market_verify_key: { ok: boolean; invalid: boolean; error?: string };
  market_status: OrError<MarketStatus & { id: string; marketApp: JsonObject | null }>;
  market_preflight: OrError<{
    meta: MarketMeta;
    mode: PublishMode;
    preflight: JsonObject;
    check: { ok: boolean; problems: DescribedProblem[] };
  }>;
  market_submit:
    | { ok: true; app: JsonObject & { meta: MarketMeta }; error?: undefined }
    | { ok: false; error: string; problems: DescribedProblem[] };
  market_progress: MarketProgress & Operation;
  market_submit_cancel: { ok: boolean } & Operation;
  market_install: ({ ok: true; error?: undefined } & InstalledApp) | { ok: false; error: string };
  market_install_cancel: { ok: boolean } & Operation;
}

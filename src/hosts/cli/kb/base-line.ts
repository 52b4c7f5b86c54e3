/*
 * Formats a knowledge base as one translated line for listings.
 */
import { type BaseLine, baseLineVars } from '../../../common/knowledge/base.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';

export const baseLine = (base: BaseLine, t: Translate): string => t('knowledge.kbLine', baseLineVars(base));

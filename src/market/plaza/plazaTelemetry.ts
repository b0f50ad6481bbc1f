import { withoutUndefined } from '@/canvas/model/nodeData';
import type { FeatureKey } from '@/platform/telemetry/featureKeys';
import { trackEvent } from '@/platform/telemetry/trackEvent';

export const PLAZA_PROMPT = 'plaza.prompt';
export const PLAZA_AUCTION = 'plaza.auction';
export const PLAZA_STYLE = 'plaza.style';

interface ListLoad {
  featureKey: FeatureKey;
  /** How many items arrived. */
  count: number;
  module: string;
  page: number;
}

export const trackPlazaListLoad = ({ featureKey, count, module, page }: ListLoad) =>
  trackEvent('plaza.list_load', { feature_key: featureKey, value: count, module, page });

export const trackPlazaDetail = ({ featureKey, itemKind }: { featureKey: FeatureKey; itemKind: string }) =>
  trackEvent('plaza.detail', { feature_key: featureKey, item_kind: itemKind });

interface PlazaUse {
  featureKey: FeatureKey;
  kind: string;
  origin?: string;
}

export const trackPlazaUse = ({ featureKey, kind, origin }: PlazaUse) =>
  trackEvent('plaza.use', withoutUndefined({ feature_key: featureKey, kind, origin }));

interface PlazaUpload {
  featureKey: FeatureKey;
  kind: string;
  status: 'success' | 'failed';
  errorCode?: string;
}

export const trackPlazaUpload = ({ featureKey, kind, status, errorCode }: PlazaUpload) =>
  trackEvent(
    'plaza.upload',
    withoutUndefined({ feature_key: featureKey, kind, status, error_code: errorCode }),
  );

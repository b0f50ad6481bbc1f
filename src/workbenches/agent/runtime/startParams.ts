import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import type { QelFeatures, QelModelSpec, QelStartParams } from '@/common/agent/records';
import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { listAgentTextModels } from '@/models/text/catalogue/models';
import { parseTextModelCatalog } from '@/models/text/catalogue/parseCatalogue';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { defaultTextModelCatalog, type TextModelCatalog } from '@/platform/features/textModels';

interface StartInputs extends Pick<QelStartParams, 'apiKey' | 'shellEnabled' | 'locale'> {
  /** As it was delivered. */
  rawTextModelsCfg: unknown;
  apiEndpoint: string;
  features?: QelFeatures;
}

function modelSpecs(catalogue: TextModelCatalog): QelModelSpec[] {
  return listAgentTextModels(catalogue).map(({ id, name, protocol = {} }) => {
    const { api = 'openai-chat', reasoningEfforts, thinkingFormat } = protocol;
    return {
      id,
      api,
      name,
      supportsImage: getModelFileCapabilities(id, catalogue).supports.image,
      ...(reasoningEfforts && { reasoningEfforts }),
      ...(thinkingFormat && { thinkingFormat }),
    };
  });
}

/** Without a usable catalogue there are no models, and the host says so. */
export function buildQelStartParams(inputs: StartInputs): QelStartParams {
  const { rawTextModelsCfg, apiEndpoint, apiKey, shellEnabled, locale, features } = inputs;
  const catalogue = parseTextModelCatalog(rawTextModelsCfg);
  const models = catalogue === defaultTextModelCatalog ? [] : modelSpecs(catalogue);
  const usual = models.find(({ id }) => id === catalogue.defaultChatModelId) ?? models[0];
  return {
    apiKey,
    gatewayBaseUrl: `${apiEndpoint.replace(/\/+$/, '')}/v1`,
    models,
    defaultModelId: usual?.id ?? '',
    shellEnabled,
    locale,
    ...(features && { features }),
  };
}

/** With what the agent would be started now. */
export function currentStartParams(): QelStartParams {
  const configs = getCurrentConfigs();
  return buildQelStartParams({
    rawTextModelsCfg: configs['text.models'],
    apiKey: getParloApiKey() ?? '',
    apiEndpoint: getParloEndpoint(),
    shellEnabled: false,
    locale: 'zh',
    features: {
      schedule: configs['qel.schedule.enabled'],
      webSearch: configs['qel.webSearch.enabled'],
      devContext: configs['qel.devContext.enabled'],
    },
  });
}

import { describe, expect, it } from 'vitest';
import type { ModelConfig } from '../contract/modelConfig';
import {
  getProviderForModel,
  midjourneyProvider,
  parloProvider,
  qwenTTSProvider,
  tavrelProvider,
} from '../providers/registry';
import { getVideoAdapter, videoAdapters } from '../video/registry';
import { wanRelayModels } from '../video/upstreamModels';
import { parloImageSizeFor, supportedParloModelIds } from './makerChannel';
import { getModelConfig, getModelProviderIds, MODEL_CONFIGS } from './modelConfigs';
import { audioModelGroups, imageModelGroups, videoModelGroups } from './modelGroups';
import { DEFAULT_IMAGE_MODEL, hiddenByDefaultModelIds } from './modelLists';
import { getKeyProviderForModel, resolveModelRoute } from './modelRoutes';

const configs = Object.values(MODEL_CONFIGS);

/** What a definition says that can't be true. */
function contradictionsOf(config: ModelConfig): string[] {
  const { id, providers = {}, capabilities = [], taskTypeOverrides = {} } = config;
  const problems: string[] = [];
  const choices: [string, readonly unknown[] | undefined, unknown][] = [
    ['ratio', config.supportedRatios, config.defaultRatio],
    ['size', config.supportedSizes, config.defaultSize],
    ['quality', config.supportedQualities, config.defaultQuality],
    ['duration', config.supportedDurations, config.defaultDuration],
    ['mode', config.supportedModes, config.defaultMode],
    ...Object.entries(taskTypeOverrides).map(
      ([type, own]): [string, readonly unknown[] | undefined, unknown] => [
        `duration of ${type}`,
        own.supportedDurations,
        own.defaultDuration,
      ],
    ),
  ];
  for (const [name, offered, standard] of choices) {
    if (offered?.length && !offered.includes(standard))
      problems.push(`the default ${name} ${standard} isn't offered`);
    if (new Set(offered).size !== (offered?.length ?? 0)) problems.push(`a ${name} is offered twice`);
  }
  for (const type of Object.keys(taskTypeOverrides)) {
    if (!capabilities.includes(type as never)) problems.push(`${type} has options, but isn't offered`);
  }
  // A request names the model by the provider's word, which must lead back to this provider.
  for (const [provider, { apiModelId } = {}] of Object.entries(providers)) {
    const namesake = apiModelId && getModelConfig(apiModelId);
    if (namesake && !getModelProviderIds(namesake).includes(provider as never)) {
      problems.push(`${provider} knows it as ${apiModelId}, which is a model that ${provider} doesn't serve`);
    }
  }
  if (config.mode === 'VIDEO' && !getVideoAdapter(id)) problems.push('its adapter is missing');
  return problems;
}

describe('the model definitions', () => {
  it('contradict neither themselves nor what serves them', () => {
    const problems = configs.flatMap(config =>
      contradictionsOf(config).map(problem => `${config.id}: ${problem}`),
    );
    expect(problems).toEqual([]);
    const served = videoAdapters.flatMap(({ modelIds }) => modelIds);
    // No menu offers the relayed Wan any more; nodes of earlier versions name it.
    expect(served.filter(id => !getModelConfig(id))).toEqual(wanRelayModels);
  });

  it('offer what the Ark platform has', () => {
    const { supportedDurations, ...long } = MODEL_CONFIGS['volcengine-seedance-2-5'] ?? {};
    expect(supportedDurations).toHaveLength(27);
    expect(long).toMatchObject({ maxReferenceImages: 30, maxReferenceVideos: 10, maxReferenceAudios: 10 });
    expect(getModelConfig('volcengine-seedream-5-pro')?.supportedSizes).toEqual(['1K', '2K']);
    const writers = configs.filter(({ mode }) => mode === 'TEXT');
    expect(writers.map(({ capabilities }) => capabilities)).toEqual([[], []]);
  });

  it('stand in picker groups of their own mode, each in one', () => {
    const groups = [...videoModelGroups, ...imageModelGroups, ...audioModelGroups];
    const modes = groups.map(({ versions }) => new Set(versions.map(({ config }) => config.mode)).size);
    expect(modes.every(count => count === 1)).toBe(true);
    const ids = groups.flatMap(({ versions }) => versions.map(({ id }) => id));
    expect(new Set(ids).size).toBe(ids.length);
    expect(ids).toEqual(expect.arrayContaining([DEFAULT_IMAGE_MODEL, ...hiddenByDefaultModelIds]));
  });
});

describe('the way to a provider', () => {
  it.each([
    ['parlo-image-2-lp', undefined, parloProvider],
    // The name by which the maker's gateway knows that model.
    ['rhart-image-g-2', undefined, parloProvider],
    ['gpt-image-2', 'parlo', parloProvider],
    ['gpt-image-2', 'tavrel', tavrelProvider],
    ['nano-banana-pro', 'midjourney', tavrelProvider],
    ['volcengine-seedance-2', undefined, tavrelProvider],
    ['midjourney-unknown', undefined, midjourneyProvider],
    ['tts-unknown', undefined, qwenTTSProvider],
    ['unknown', 'parlo', tavrelProvider],
    ['constructor', undefined, tavrelProvider],
  ])('of %s, with %s preferred', (modelId, preferred, provider) => {
    expect(getProviderForModel(modelId, preferred)).toBe(provider);
  });

  it('names the model as the provider knows it, and whose key pays', () => {
    expect(resolveModelRoute('nano-banana-pro', undefined, 'parlo')).toEqual({
      providerId: 'parlo',
      apiModelId: 'gemini-3-pro-image-preview',
    });
    expect(['parlo-claude-opus', 'volcengine-seedance-2', 'veo3.1'].map(getKeyProviderForModel)).toEqual([
      'parlo',
      'volcengine',
      'tavrel',
    ]);
  });

  it('is the same for both names of a family', () => {
    expect(getModelConfig('parlo-rader-15-o')).toBe(MODEL_CONFIGS['parlo-zorvik-15-o']);
    expect(getModelConfig('parlo-vazororavo-10')).toBe(MODEL_CONFIGS['parlo-quillon-10']);
  });

  it('of the maker’s gateway knows models by both names, and the sizes that they take', () => {
    const ids = [
      'parlo-banana-2-sp',
      'gemini-3.1-flash-image-preview',
      'parlo-kling-pro',
      'parlo-rader-15-o',
    ];
    expect(ids.filter(id => !supportedParloModelIds.has(id))).toEqual([]);
    expect(parloImageSizeFor('doubao-seedream-5.0-pro[o]', '4k')).toBe('2K');
    expect(parloImageSizeFor('gemini-3.1-flash-image-preview', '4k')).toBe('4K');
    expect(parloImageSizeFor('gemini-2.5-flash-image-preview', '4K')).toBeUndefined();
  });
});

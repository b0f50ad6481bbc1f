/*
 * Walks through the model definitions and runs what they offer against the test gateways.
 * `casesOf` spreads a model into one case per provider and task type, `modelRun` builds the
 * request, and `expectReferences` reads the latest recorded task to see which references arrived.
 * Videos may need polling after the start, while images come back directly. A last test asks the
 * `parlo` gateway for prices. New video and image models join these cases through `MODEL_CONFIGS`.
 */
import { practiceKeys } from '@sandbox/storage/volcengineSignature';
import { deliveredTo, startGateways } from '@tests/builders/gateways';
import { modelRun, referencesFor } from '@tests/builders/modelRuns';
import { describe, expect, it, vi } from 'vitest';
import { isWebAddress } from '@/common/webAddress';
import { toOverseasTosConfig, writeOverseasTosConfig } from '../ark/overseasStorage';
import type { ModelConfig } from '../contract/modelConfig';
import type { TaskType } from '../contract/taskTypes';
import { getModelProviderIds, MODEL_CONFIGS } from '../definitions/modelConfigs';
import { generateSeedreamOfficialImage } from '../image/seedream/officialSeedream';
import { hostReferenceMedia } from '../media/hosting';
import { parloProvider } from '../providers/registry';
import { apiService } from './apiService';

// Vitest moves this above the imports, so the modules under test load the replaced probes from the
// start.
vi.mock('../media/probes', () => import('@tests/builders/mediaProbes'));

const gateways = startGateways();

const models = Object.values(MODEL_CONFIGS);
const videos = models.filter(({ mode }) => mode === 'VIDEO');
const images = models.filter(({ mode }) => mode === 'IMAGE');

/** Every task type of every model, on each gateway that serves it. */
const casesOf = (configs: readonly ModelConfig[]) =>
  configs.flatMap(config =>
    getModelProviderIds(config).flatMap(provider =>
      (config.capabilities ?? []).map((type, turn) => [config.id, provider, type, turn, config] as const),
    ),
  );

/**
 * Checks the last recorded task, so it must run before another one is started. References sent as
 * files are only counted, against the number of images; others are looked up through `deliveredTo`
 * and compared by kind and place.
 */
async function expectReferences(config: ModelConfig, type: TaskType): Promise<void> {
  const { body } = (await gateways.tasks()).at(-1) as { body: Record<string, unknown> };
  const counts = referencesFor(config, type);
  // The field may hold a single value or a list; wrapping and flattening gives a list either way,
  // and text values are dropped.
  const files = [body.input_reference ?? body.image].flat().filter(file => typeof file === 'object');
  if (files.length > 0) return expect(files).toHaveLength(counts[0]);
  const delivered = await deliveredTo(body);
  for (const [index, kind] of ['image', 'video', 'audio'].entries()) {
    // With counts of 2, 0 and 1 this expects image 1 and image 2, no video, and audio 1. A count
    // of zero thus also proves that nothing of that kind was sent.
    const expected = Array.from({ length: counts[index] ?? 0 }, (_, place) => `${kind} ${place + 1}`);
    expect(delivered.filter(one => one.startsWith(kind))).toEqual(expected);
  }
}

/**
 * Stores an overseas storage setup that points at the test gateway, and returns the endpoint for
 * the run.
 */
async function goOverseas(): Promise<string> {
  const storage = {
    ...practiceKeys,
    bucket: 'storage',
    region: 'ap-southeast-1',
    endpoint: gateways.address,
  };
  await writeOverseasTosConfig(toOverseasTosConfig(storage));
  return `${gateways.address}/ark-overseas/api/v3`;
}

describe('every model does what it offers, with the references in their order', () => {
  it.each(casesOf(videos))('%s on %s: %s', async (model, provider, type, turn, config) => {
    // In the simple mode, a model of Kling takes no last frame.
    const run = { ...modelRun(config, type, turn, provider), apiKey: gateways.key, mode: 'pro' as const };
    // Its caller uploads the frames.
    if (model.startsWith('grok-')) run.referenceImages = await hostReferenceMedia(run.referenceImages ?? []);
    if (model === 'volcengine-seedance-2-5') run.apiEndpoint = await goOverseas();

    const progress: number[] = [];
    const onProgress = (percent: number) => progress.push(percent);
    const started = await apiService.startTavrelVideoTask({ ...run, onProgress });
    await expectReferences(config, type);
    // Some starts already answer with the address of the clip; otherwise the answer is a task to
    // poll.
    const url = isWebAddress(started)
      ? started
      : await apiService.pollResult(started, gateways.key, run.apiEndpoint, onProgress);
    expect(url).toMatch(/\/media\/.+\.mp4$|\/content$/);
    expect(progress.at(-1)).toBe(100);
  });

  it.each(casesOf(images))('%s on %s: %s', async (_, provider, type, turn, config) => {
    const run = { ...modelRun(config, type, turn, provider), apiKey: gateways.key };
    // The batch call gives a list, so a single picture is wrapped to pass the same checks.
    const made = config.fixedImageCount
      ? await apiService.startGptImageBatchTask(run)
      : [
          await (provider === 'volcengine'
            ? generateSeedreamOfficialImage(run)
            : apiService.generateImage(run)),
        ];
    expect(made).toHaveLength(config.fixedImageCount ?? 1);
    for (const image of made) expect(image).toMatch(/^(http|data:image\/)/);
    await expectReferences(config, type);
  });
});

it('every choice that is offered for a model of the maker’s gateway has a price there', async () => {
  const refused: string[] = [];
  for (const [id, provider, type, , config] of casesOf([...videos, ...images])) {
    if (provider !== 'parlo') continue;
    const { supportedRatios, supportedSizes, supportedDurations, supportedQualities } = config;
    const choices = [supportedRatios, supportedSizes, supportedDurations, supportedQualities];
    // As many turns as the longest list has entries, and at least one: lists of 3, 2, 0 and 4 give
    // 4.
    const turns = Math.max(1, ...choices.map(list => list?.length ?? 0));
    for (let turn = 0; turn < turns; turn++) {
      const quote = parloProvider.buildQuoteRequest(modelRun(config, type, turn, provider));
      const answer = await fetch(`${gateways.address}/v1/quote`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${gateways.key}` },
        body: JSON.stringify(quote),
      });
      // Collected instead of thrown, so that one run names all refused choices.
      if (!answer.ok) refused.push(`${id} ${type}: ${JSON.stringify(quote?.body)} ${await answer.text()}`);
    }
  }
  expect(refused).toEqual([]);
});

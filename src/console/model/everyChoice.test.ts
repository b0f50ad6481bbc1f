/** No combination that the popovers allow is refused: neither by the run's checks, nor by the adapter or its upstream. */
import { startGateways } from '@tests/builders/gateways';
import { modelRun, referencesFor } from '@tests/builders/modelRuns';
import { expect, it, vi } from 'vitest';
import { credentialNames } from '@/common/settings';
import { type CatalogModel, modelCatalog } from '@/generation/catalogue/modelCatalog';
import { createGenerationConfigStore } from '@/generation/catalogue/settings/generationConfigStore';
import { ratioFields } from '@/generation/catalogue/settings/valuePickers';
import { checkImageModelConstraints, checkVideoModelConstraints } from '@/generation/checks/modelConstraints';
import { generateImage, generateImageBatch } from '@/generation/families/image';
import { generateVideo } from '@/generation/families/video/generateVideo';
import { snapshotModeParams } from '@/generation/launch/modeParams';
import { buildConsoleQuoteRequest } from '@/generation/prices/quotes/buildQuoteItem';
import { getSnapshotParamFlags } from '@/generation/rules/modelParams';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { GenerationParams } from '@/models/contract/generationParams';
import type { TaskType } from '@/models/contract/taskTypes';
import { saveCredential } from '@/platform/credentials';
import { customSizeRange, imageChoices } from './image/imageChoices';
import type { ConfigPatch, ParamsContext } from './records';
import { videoChoices, withTiedSettings } from './video/videoChoices';

// Vitest lifts this call above the imports, so the modules under test already get the replacement
// probes when they load.
vi.mock('@/models/media/probes', () => import('@tests/builders/mediaProbes'));

/**
 * One set of gateways serves all the tests below. Its key goes into the run parameters in `send`
 * and into the saved credential in the last test.
 */
const gateways = startGateways();

/**
 * Where the model and its `config` share a name, the model's own field wins, being spread last.
 */
const definitionOf = (model: CatalogModel) => ({ ...model.config, ...model });

/** The popover's rows, each with all that can be chosen in it. Size and duration stand first. */
function rowsOf(ctx: ParamsContext): ConfigPatch[][] {
  // Turns one setting into patches of a single field: `row('duration', [5, 10])` gives `[{
  // duration: 5 }, { duration: 10 }]`. `false` or `undefined`, for what the model doesn't offer,
  // gives an empty row.
  const row = <Name extends keyof GenerationConfig>(
    name: Name,
    values: false | undefined | readonly GenerationConfig[Name][],
  ) => (values || []).map(value => ({ [name]: value }));
  if (ctx.model.mode === 'IMAGE') {
    const { sizes, qualities, ratios } = imageChoices(ctx);
    const { supportsHd, supportsCustomDimensions } = ctx.model.config;
    const { min, max } = customSizeRange;
    // The last row has two choices: custom size left alone, or switched on with the most lopsided
    // sides in range, 512 wide and 4096 high.
    return [
      row(
        'imageSize',
        sizes.map(({ value }) => value),
      ),
      row(
        'quality',
        qualities.map(({ value }) => value),
      ),
      ratios.map(ratioFields),
      row('enable2k', supportsHd && [false, true]),
      supportsCustomDimensions ? [{}, { enableCustomSize: true, customWidth: min, customHeight: max }] : [],
    ];
  }
  const offered = videoChoices(ctx);
  // `sample` pairs the first two rows with each other, so a new row belongs further down. A locked
  // ratio is no choice, so its row stays empty.
  return [
    row('videoSize', offered.sizes),
    row('duration', offered.durations),
    offered.isRatioLocked ? [] : offered.ratios.map(ratioFields),
    row('klingMode', offered.modes),
    row('klingSound', offered.sound && ['on', 'off']),
    row('klingKeepOriginalSound', offered.keepOriginalSound && ['yes', 'no']),
    row('klingCharacterOrientation', offered.characterOrientation && ['image', 'video']),
    row('klingReferenceVideoType', offered.referenceVideoType && ['feature', 'base']),
  ];
}

/**
 * Extends each way so far by each choice of the next row, so rows of 2 and 3 choices give 6 ways.
 * Empty rows have to go first, because a single one would leave no ways at all. With no rows left,
 * the result is one empty way, which stands for the defaults.
 */
const product = (rows: ConfigPatch[][]): ConfigPatch[][] =>
  rows
    .filter(row => row.length > 0)
    .reduce<ConfigPatch[][]>((ways, row) => ways.flatMap(way => row.map(choice => [...way, choice])), [[]]);

/** Every choice once, and every size at both ends of the next row: upstreams tie these two together. */
function sample(rows: ConfigPatch[][]): ConfigPatch[][] {
  // The longest row sets the number of turns. At least one turn remains, so a model without
  // choices is still sent once with its defaults.
  const turns = Math.max(1, ...rows.map(row => row.length));
  // Shorter rows start again: rows of 3 and 2 are taken at places 0 and 0, 1 and 1, then 2 and 0.
  // In an empty row `turn % 0` is NaN, which finds nothing and becomes an empty patch.
  const inTurn = Array.from({ length: turns }, (_, turn) => rows.map(row => row[turn % row.length] ?? {}));
  const [sizes = [], next = []] = rows;
  return [
    ...inTurn,
    ...product([sizes, next.filter((_, place) => place === 0 || place === next.length - 1)]),
  ];
}

function prepare(model: CatalogModel, taskType: TaskType) {
  const [image, video, audio] = referencesFor(definitionOf(model), taskType);
  const ctx: ParamsContext = {
    model,
    taskType,
    counts: { image, video, audio },
  };
  const store = createGenerationConfigStore({
    modelId: model.id,
    mode: model.mode,
    taskType,
  });
  // Copied before the first choice is made and laid under every combination, so that a default
  // overridden by one combination is back in place for the next.
  const defaults = { ...store.config(), seedanceContainsFace: false };
  function configAfter(choices: ConfigPatch[]) {
    // Each choice gets its tied settings on its own, without sight of the others. Where two
    // patches set the same field, the later row wins.
    store.setConfig(Object.assign({}, defaults, ...choices.map(choice => withTiedSettings(ctx, choice))));
    return store.config();
  }
  return { ctx, rows: rowsOf(ctx), configAfter };
}

function verdictOn({ model, taskType, counts }: ParamsContext, config: GenerationConfig) {
  const { image: imageCount, video: videoCount, audio: audioCount } = counts;
  // The checks use other names than the config: `aspectRatioValue` goes in as `aspectRatio`, and
  // `resolution` is the image size or the video size, depending on the mode.
  const run = {
    ...config,
    modelId: model.id,
    taskType,
    prompt: '海边的猫在看船',
    aspectRatio: config.aspectRatioValue,
    imageCount,
  };
  return model.mode === 'IMAGE'
    ? checkImageModelConstraints({ ...run, resolution: config.imageSize, outputCount: config.count })
    : checkVideoModelConstraints({ ...run, resolution: config.videoSize, videoCount, audioCount });
}

function send(model: CatalogModel, taskType: TaskType, config: GenerationConfig) {
  // The named settings are taken out of the sample run so that they can't slip through `run`. If
  // the snapshot leaves one of them out, it is absent from the parameters instead of being filled
  // with the builder's value.
  const {
    referenceImages = [],
    aspectRatio,
    imageSize,
    videoSize,
    duration,
    seconds,
    quality,
    ...run
  } = modelRun(definitionOf(model), taskType);
  const settings = snapshotModeParams(model.mode, config, getSnapshotParamFlags(model.id, taskType));
  const params = {
    ...run,
    ...settings,
    config,
    resolvedImages: referenceImages,
    apiKey: gateways.key,
  } as GenerationParams;
  if (model.mode === 'VIDEO') return generateVideo(params);
  return model.config.fixedImageCount ? generateImageBatch(params, config.count) : generateImage(params);
}

/**
 * One case for each model and task. The id and the task fill the two places in the test's title,
 * and the model comes along as the third item.
 */
const cases = modelCatalog
  .filter(({ mode, config }) => (mode === 'IMAGE' || mode === 'VIDEO') && !config.hidden)
  // It has a task of its own in the console.
  .filter(({ id }) => id !== 'kling-advanced-lip-sync')
  .flatMap(model => model.capabilities.map(taskType => [model.id, taskType, model] as const));

it.each(cases)('%s %s', async (_, taskType, model) => {
  const { ctx, rows, configAfter } = prepare(model, taskType);
  // The checks see the full product of the rows, while only the smaller sample is sent further
  // down.
  expect(
    product(rows)
      .map(choices => verdictOn(ctx, configAfter(choices)))
      .filter(({ ok }) => !ok),
  ).toEqual([]);

  // All configs come from one store, so each is read inside `map` before the next choice changes
  // it; only the sending overlaps. A rejection is turned into text, so one refusal doesn't hide
  // the rest.
  const refusals = await Promise.all(
    sample(rows).map(choices =>
      send(model, taskType, configAfter(choices)).then(
        () => [],
        error => `${JSON.stringify(choices)}: ${error.message}`,
      ),
    ),
  );
  // Flattening drops the empty arrays of the accepted sends and keeps the messages, so a failure
  // lists the refused choices.
  expect(refusals.flat()).toEqual([]);
});

it("each choice on offer makes another request of the maker's gateway", async () => {
  // `requestOf` passes no key along, so the credential is saved before the first request is built.
  await saveCredential(credentialNames.parloKey, gateways.key);
  const requestOf = ({ model, taskType, counts }: ParamsContext, config: GenerationConfig) =>
    buildConsoleQuoteRequest({
      mode: model.mode,
      modelId: model.id,
      taskType,
      activeModel: model,
      config,
      refCounts: { images: counts.image, videos: counts.video, audios: counts.audio },
      videoResolution: model.mode === 'VIDEO' ? config.videoSize : undefined,
    })?.request.body;
  const unsent = cases
    .filter(([, , model]) => model.providers.parlo)
    .flatMap(([id, taskType, model]) => {
      const { ctx, rows, configAfter } = prepare(model, taskType);
      return rows.flatMap(all => {
        // Where the upstream takes no open ratio, the studio chooses one of the others for it.
        const row = all.filter(({ aspectRatioValue }) => aspectRatioValue !== 'auto');
        // Each choice is laid alone over the defaults, and equal bodies count once in the set.
        // Three choices that make only two different bodies give 2 < 3, and the row is reported. A
        // row with a single choice can't fail.
        const requests = new Set(row.map(choice => JSON.stringify(requestOf(ctx, configAfter([choice])))));
        return requests.size < row.length
          ? `${id} ${taskType}: ${requests.size} of ${JSON.stringify(row)}`
          : [];
      });
    });
  expect(unsent).toEqual([]);
});

/**
 * Whatever the menus offer goes from the run button to the services, and ends as a stored result on its node, at the price
 * that was shown.
 */
import { practiceKey } from '@sandbox/site/state';
import { practiceKeys } from '@sandbox/storage/volcengineSignature';
import { node } from '@tests/builders/canvas';
import { referencesFor } from '@tests/builders/modelRuns';
import { beforeAll, expect, test, vi } from 'vitest';
import type { CanvasNodeData, NodeMode } from '@/canvas/model/records';
import { quotaPerUnit } from '@/common/quota';
import { credentialNames, settingsKeys } from '@/common/settings';
import { type CatalogModel, modelCatalog } from '@/generation/catalogue/modelCatalog';
import { buildGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import { videoResolutionOf } from '@/generation/launch/modeParams';
import { videoQuotePolicy } from '@/generation/launch/videoSeconds';
import type { RunWish } from '@/generation/plan/records';
import { clampVideoConfigToModel, getTaskTypeOverride } from '@/generation/rules/modelParams';
import { getReferenceLimits } from '@/generation/rules/referenceLimits';
import type { TaskType } from '@/models/contract/taskTypes';
import { newFilm, newPicture, newSound } from './mediaFiles';
import { logIn, openProjectWith, patience, readDocument } from './steps';
import { openSandbox, openStudio } from './studio';

// Whether a result comes is asked here, not how it looks.
const studio = await openStudio(await openSandbox({ longestMediaSide: 480 }));
/**
 * quoteOf multiplies this by the number of clips, so the films below must be made with the same
 * length or the quotes would not fit the runs.
 */
const filmSeconds = 5;
const [pictures, films, sound] = await Promise.all([
  Promise.all(['山', '海', '城'].map(name => newPicture(studio, name))),
  Promise.all(
    ['云', '雨'].map(name => newFilm(studio, name, { seconds: filmSeconds, width: 960, height: 540 })),
  ),
  newSound(studio, '风'),
]);
const voice = node('voice', { audio: sound.url });

/** Requests that left before their order was noted. */
const unnoted: string[] = [];
// Attached before the first run. The words must match the app's own message, or the list stays
// empty and the check at the end of each test proves nothing.
studio.page.on('console', message => {
  if (message.text().includes('没有先记下就发出了订单')) unnoted.push(message.text());
});

beforeAll(async () => {
  const bucket = { bucket: 'storage', region: 'ap-southeast-1', endpoint: studio.sandbox.address };
  // The secret half of the storage key is split off here: it goes to the credential store, and
  // everything else to localStorage as plain JSON.
  await studio.page.evaluate(
    ({ setting, secret, storage: { accessKeySecret, ...plain } }) => {
      localStorage.setItem(setting, JSON.stringify(plain));
      return DesktopBridge?.credentials?.save(secret, accessKeySecret);
    },
    {
      setting: settingsKeys.overseasStorage,
      secret: credentialNames.overseasStorageSecret,
      storage: { ...practiceKeys, ...bucket, portraitGroupId: 'group-1' },
    },
  );
  // The settings above were written straight into storage, past the app, so it starts afresh
  // before it logs in.
  await studio.restart();
  await logIn(studio);
  // The login's key is the only one with an account, so the account's log holds just the runs that can be quoted.
  await vi.waitUntil(() => studio.page.evaluate(() => TavrelDeveloper?.apiConfig().parloApiKey), patience);
  await studio.page.evaluate(key => {
    TavrelDeveloper?.apiConfig().setTavrelApiKey(key);
    TavrelDeveloper?.apiConfig().setVolcengineApiKey(key);
  }, practiceKey);
});

/** What the console would show: the model's defaults at its shortest, with references that suit the task. */
function inputFor(model: CatalogModel, taskType: TaskType | null): RunWish {
  const { id, mode, config: definition } = model;
  // The three counts say how many pictures, films and sounds the task wants. A model without tasks
  // gets none.
  const [images, videos, audios] = taskType
    ? referencesFor({ ...definition, ...model }, taskType)
    : [0, 0, 0];
  // The model's own limit may be lower than what the task asks for: with 3 pictures wanted and a
  // limit of 1, one is sent.
  const { maxImages } = getReferenceLimits(taskType, model);
  // The first supported duration counts as the shortest. A model that lists no durations gets
  // undefined here.
  const overrides = { duration: definition.supportedDurations?.[0] };
  const config = buildGenerationConfig({ modelId: id, mode, overrides });
  return {
    mode,
    modelId: id,
    taskType,
    words: `海边的猫在看远处的船 ${id} ${taskType}`,
    settings: clampVideoConfigToModel(config, getTaskTypeOverride(definition, taskType)),
    images: pictures
      .slice(0, Math.min(images, maxImages))
      .map(({ url }) => ({ source: 'asset', imageUrl: url })),
    videos: films.slice(0, videos),
    audios: [sound].slice(0, audios),
    sources: taskType === 'VOICE_CLONE' ? [voice] : [],
  };
}

/** Lip-sync has a task of its own in the console, which modelChoice.test.ts goes through. */
const runsElsewhere = ({ capabilities }: CatalogModel) => capabilities.includes('LIP_SYNC');

/** One model is ordered by Ark's overseas address. */
const chooseArkAddress = ({ modelId }: RunWish) =>
  studio.page.evaluate(
    address => TavrelDeveloper?.apiConfig().setVolcengineApiEndpoint(address),
    modelId === 'volcengine-seedance-2-5' ? `${studio.sandbox.address}/ark-overseas/api/v3` : '',
  );

/**
 * One run for each task of each model. A model with two tasks and one with none give three runs,
 * the last with null as its task.
 */
const runsOf = (mode: NodeMode) =>
  modelCatalog
    .filter(model => model.mode === mode && !model.config.hidden && !runsElsewhere(model))
    .flatMap(model =>
      (model.capabilities.length > 0 ? model.capabilities : [null]).map(taskType =>
        inputFor(model, taskType),
      ),
    );

/** The live price beside the run button. Nothing where the price table speaks instead. */
function quoteOf({ mode, modelId, settings: config, ...input }: RunWish) {
  const videos = input.videos?.length ?? 0;
  // Clips beyond the policy's limit do not count towards the price: two films with maxClips 1 make
  // 1 clip, so 5 seconds. A model without a policy gets no seconds at all, and neither does a run
  // without films, since 0 becomes undefined.
  const clips = Math.min(videos, videoQuotePolicy(modelId)?.maxClips ?? videos);
  const run = {
    mode,
    modelId,
    config,
    taskType: input.taskType,
    text: input.words,
    videoResolution: mode === 'VIDEO' ? videoResolutionOf(modelId, config) : undefined,
    inputVideoSeconds: (videoQuotePolicy(modelId) && clips * filmSeconds) || undefined,
    refCounts: {
      images: input.images?.length ?? 0,
      videos,
      audios: input.audios?.length ?? 0,
    },
  };
  // Runs in the page, so that the app's own price code builds the request from the same values
  // that the run is given. The answer is undefined for texts, and also where no request can be
  // built; the test then expects no particular charge.
  return studio.page.evaluate(async shown => {
    const prices = await TavrelDeveloper?.prices();
    const build =
      shown.mode === 'AUDIO' ? prices?.buildConsoleAudioQuoteRequest : prices?.buildConsoleQuoteRequest;
    const item = shown.mode === 'TEXT' ? undefined : build?.(shown);
    return item && (await prices?.requestPriceQuote(item.request))?.result?.amount;
  }, run);
}

/** Answers the new node, or what the user was told in its place. */
const press = (input: RunWish) =>
  studio.page.evaluate(async shown => {
    const { handleRun } = (await TavrelDeveloper?.generation()) ?? {};
    let told = '';
    const listening = new AbortController();
    // The controller itself serves as the listener's options, because it has a signal property.
    // Aborting it removes the listener, so toasts of later runs are not mixed into this answer.
    window.addEventListener(
      'global-toast',
      event => (told += (event as CustomEvent).detail.message),
      listening,
    );
    const run = await handleRun?.(shown);
    listening.abort();
    // Without a result node the toasts' words are returned. They match no node id, so shortfalls
    // reports them as a refusal.
    return run?.resultIds[0] ?? told;
  }, input);

/**
 * Everything but 'stored' is a shortfall. A text counts once its prompt is filled and differs from
 * what was sent; media count once their addresses are the app's own assets. The 'loading: ' at the
 * start of the last answer is what isWaiting looks for, so a finished run whose file is still
 * being stored is waited for like a running one.
 */
function outcomeOf(data: CanvasNodeData): string {
  if (data.status !== 'success') return `${data.status}: ${data.errorRawMessage ?? data.errorMessage}`;
  if (data.mode === 'TEXT') return data.prompt && data.prompt !== data.sentPrompt ? 'stored' : 'no answer';
  const media = data.images ?? [data.video ?? data.audio ?? data.image];
  return media.every(url => url?.startsWith('asset:')) ? 'stored' : 'loading: not stored yet';
}

test.each<NodeMode>(['TEXT', 'IMAGE', 'AUDIO', 'VIDEO'])(
  'every %s model runs each of its tasks, and costs what was quoted',
  { timeout: 900_000 },
  async mode => {
    // The voice node has to be in the project, since the voice cloning runs name it as their
    // source.
    await openProjectWith(studio, { nodes: [voice] });
    const { site } = studio.sandbox;
    // The site's log goes on growing from one mode to the next, so only what comes after this
    // length belongs to this test.
    const earlierCharges = site.spending.length;
    const pressed: { input: RunWish; quote?: number; answer: string }[] = [];
    const inputs = runsOf(mode);
    // Quotes are asked for side by side and keep the order of the inputs, which lets the loop
    // below find each by its place.
    const quotes = await Promise.all(inputs.map(quoteOf));
    // One after the other, because the Ark address is a setting of the whole app: it must be in
    // place before its run is pressed and must not change under another one.
    for (const [place, input] of inputs.entries()) {
      if (input.modelId.startsWith('volcengine-')) await chooseArkAddress(input);
      pressed.push({ input, quote: quotes[place], answer: await press(input) });
    }
    // An empty list of runs would pass all checks that follow.
    expect(pressed).not.toEqual([]);

    async function shortfalls() {
      const { nodes } = await readDocument(studio);
      return pressed.flatMap(({ input, answer }) => {
        const data = nodes.find(({ id }) => id === answer)?.data as CanvasNodeData | undefined;
        const outcome = data ? outcomeOf(data) : `refused: ${answer}`;
        const ranAs = data?.taskType ?? null;
        // The node must also say that it ran as the task that was asked for, not merely hold some
        // result.
        const isRight = outcome === 'stored' && ranAs === input.taskType;
        return isRight ? [] : `${input.modelId} ${input.taskType} as ${ranAs} ${outcome}`;
      });
    }
    // Waits for as long as something is loading. A failed or refused run does not prolong this,
    // and shows up in the full check afterwards with its model, task and message.
    const isWaiting = async () => (await shortfalls()).filter(line => line.includes('loading: '));
    await expect.poll(isWaiting, { timeout: 600_000, interval: 1000 }).toEqual([]);
    expect(await shortfalls()).toEqual([]);

    // Emptying the list while checking it keeps one mode's messages out of the next mode's test.
    expect(unnoted.splice(0)).toEqual([]);
    const charges = site.spending.slice(earlierCharges).map(({ quota }) => quota);
    const mispriced = pressed.flatMap(({ input, quote }) => {
      if (quote === undefined) return [];
      // Each quote uses up one charge of the same amount, whatever the order. If two runs were
      // quoted 500 in quota and the log holds 500 once, the first takes it and the second is
      // reported. What is left over was charged without a quote.
      const place = charges.indexOf(Math.round(quote * quotaPerUnit));
      if (place >= 0) charges.splice(place, 1);
      return place >= 0 ? [] : `${input.modelId} ${input.taskType} was not charged ${quote}`;
    });
    expect(mispriced).toEqual([]);
    // Texts, songs and cloned voices have no quote.
    if (mode === 'IMAGE' || mode === 'VIDEO') expect(charges, 'charged without a quote').toEqual([]);
  },
);

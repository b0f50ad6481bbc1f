/** Whatever the menus offer goes from the run button to the services, and ends as a stored result on its node. */
import { practiceKey } from '@sandbox/site/state';
import { node } from '@tests/builders/canvas';
import { referencesFor } from '@tests/builders/modelRuns';
import { beforeAll, expect, test } from 'vitest';
import type { CanvasNodeData, NodeMode } from '@/canvas/model/records';
import { type CatalogModel, modelCatalog } from '@/generation/catalogue/modelCatalog';
import { buildGenerationConfig } from '@/generation/catalogue/settings/buildGenerationConfig';
import type { RunInput } from '@/generation/launch/runInput';
import { clampVideoConfigToModel, getTaskTypeOverride } from '@/generation/rules/modelParams';
import { contextOfModel, getReferenceLimits } from '@/generation/rules/referenceLimits';
import type { TaskType } from '@/models/contract/taskTypes';
import { newFilm, newPicture, newSound } from './mediaFiles';
import { logIn, openProjectWith, readDocument } from './steps';
import { openStudio } from './studio';

const studio = await openStudio();
const [pictures, films, sound] = await Promise.all([
  Promise.all(['山', '海', '城'].map(name => newPicture(studio, name))),
  Promise.all(['云', '雨'].map(name => newFilm(studio, name, { seconds: 5, width: 960, height: 540 }))),
  newSound(studio, '风'),
]);
const voice = node('voice', { audio: sound.url });

beforeAll(async () => {
  await logIn(studio);
  await studio.page.evaluate(key => {
    const config = TavrelDeveloper?.apiConfig();
    for (const setKey of [config?.setParloApiKey, config?.setTavrelApiKey, config?.setVolcengineApiKey])
      setKey?.(key);
  }, practiceKey);
});

/** What the console would show: the model's defaults at its shortest, with references that suit the task. */
function inputFor(model: CatalogModel, taskType: TaskType | null): RunInput {
  const { id, mode, config: definition } = model;
  const [images, videos, audios] = taskType
    ? referencesFor({ ...definition, ...model }, taskType)
    : [0, 0, 0];
  const { maxImages } = getReferenceLimits(taskType, contextOfModel(model));
  const overrides = { duration: definition.supportedDurations?.[0] };
  const config = buildGenerationConfig({ selectedModelId: id, activeMode: mode, overrides });
  return {
    activeMode: mode,
    selectedModelId: id,
    activeTaskType: taskType,
    prompt: `海边的猫在看远处的船 ${id} ${taskType}`,
    config: clampVideoConfigToModel(config, getTaskTypeOverride(definition, taskType)),
    orderedReferenceItems: pictures
      .slice(0, Math.min(images, maxImages))
      .map(({ url }) => ({ source: 'asset', imageUrl: url })),
    refVideoEntries: films.slice(0, videos),
    refAudioEntries: [sound].slice(0, audios),
    selectedNodes: taskType === 'VOICE_CLONE' ? [voice] : [],
  };
}

/** Lip-sync has a task of its own in the console, and this one is offered only with Ark's overseas address. */
const runsElsewhere = ({ id, capabilities }: CatalogModel) =>
  capabilities.includes('LIP_SYNC') || id === 'volcengine-seedance-2-5';

const runsOf = (mode: NodeMode) =>
  modelCatalog
    .filter(model => model.mode === mode && !model.config.hidden && !runsElsewhere(model))
    .flatMap(model =>
      (model.capabilities.length > 0 ? model.capabilities : [null]).map(taskType =>
        inputFor(model, taskType),
      ),
    );

/** Answers the new node, or what the user was told in its place. */
const press = (input: RunInput) =>
  studio.page.evaluate(async shown => {
    const { handleRun } = (await TavrelDeveloper?.generation()) ?? {};
    let told = '';
    const listening = new AbortController();
    window.addEventListener(
      'global-toast',
      event => (told += (event as CustomEvent).detail.message),
      listening,
    );
    const run = await handleRun?.(shown);
    listening.abort();
    return run?.resultIds[0] ?? told;
  }, input);

function outcomeOf(data: CanvasNodeData): string {
  if (data.status !== 'success') return `${data.status}: ${data.errorRawMessage ?? data.errorMessage}`;
  if (data.mode === 'TEXT') return data.prompt && data.prompt !== data.sentPrompt ? 'stored' : 'no answer';
  const media = data.images ?? [data.video ?? data.audio ?? data.image];
  return media.every(url => url?.startsWith('asset:')) ? 'stored' : 'loading: not stored yet';
}

test.each<NodeMode>(['TEXT', 'IMAGE', 'AUDIO', 'VIDEO'])(
  'every %s model runs each of its tasks',
  { timeout: 300_000 },
  async mode => {
    await openProjectWith(studio, { nodes: [voice] });
    const pressed: { input: RunInput; answer: string }[] = [];
    for (const input of runsOf(mode)) pressed.push({ input, answer: await press(input) });
    expect(pressed).not.toEqual([]);

    async function shortfalls() {
      const { nodes } = await readDocument(studio);
      return pressed.flatMap(({ input, answer }) => {
        const data = nodes.find(({ id }) => id === answer)?.data as CanvasNodeData | undefined;
        const outcome = data ? outcomeOf(data) : `refused: ${answer}`;
        const ranAs = data?.taskType ?? null;
        const isRight = outcome === 'stored' && ranAs === input.activeTaskType;
        return isRight ? [] : `${input.selectedModelId} ${input.activeTaskType} as ${ranAs} ${outcome}`;
      });
    }
    const isWaiting = async () => (await shortfalls()).filter(line => line.includes('loading: '));
    await expect.poll(isWaiting, { timeout: 240_000, interval: 1000 }).toEqual([]);
    expect(await shortfalls()).toEqual([]);
  },
);

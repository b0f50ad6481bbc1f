import type { TaskType } from '@/models/contract/taskTypes';
import { getCatalogModel } from '../catalogue/modelCatalog';
import { getDefaultGenerationParams } from '../catalogue/settings/resolveModelParams';
import { readModelSettings } from '../catalogue/settings/savedSettings';
import { configOfRecord, modeParamNames, snapshotModeParams } from '../launch/modeParams';
import type { RunNodeData } from '../records';
import { getEffectiveLists, getSnapshotParamFlags, getTaskTypeOverride } from '../rules/modelParams';
import { invalid } from './args';
import { CanvasCommandError, type CommandArgs, type ModelChoice } from './records';

type Mode = 'IMAGE' | 'VIDEO';
type Value = string | number;

const labels = { aspectRatio: '画面比例', imageSize: '清晰度', videoSize: '清晰度', duration: '时长（秒）' };

type ListedParam = keyof typeof labels;

/** For each parameter that a run of this model and task carries, the values that it may have. */
export function modelParamPolicy(
  modelId: string,
  taskType: TaskType | undefined,
): Partial<Record<ListedParam, readonly Value[]>> {
  const flags = getSnapshotParamFlags(modelId, taskType);
  const lists = getEffectiveLists(getCatalogModel(modelId)?.config, taskType);
  return {
    ...(flags.snapshotAspectRatio && { aspectRatio: lists.supportedRatios }),
    ...(flags.snapshotImageSize && { imageSize: lists.supportedSizes }),
    ...(flags.snapshotVideoSize && { videoSize: lists.supportedSizes }),
    ...(flags.snapshotDuration && { duration: lists.supportedDurations }),
  };
}

const comparable = (value: unknown) => String(value).normalize('NFKC').replace(/\s+/g, '').toLowerCase();

/** The value as the list writes it: "1080p" is "1080P", "5" is 5. */
export const matchListed = <Item extends Value>(
  value: unknown,
  list: readonly Item[] = [],
): Item | undefined => list.find(item => comparable(item) === comparable(value));

/** Refuses all but a run's own settings: the settings are written into the node, beside its state and references. */
export function refuseReservedParams(params: CommandArgs, mode: Mode): void {
  const allowed: string[] = [...Object.keys(labels), ...modeParamNames(mode), 'count'];
  const reserved = Object.keys(params).filter(name => !allowed.includes(name));
  if (reserved.length > 0) throw invalid(`params 不能包含保留字段：${reserved.join(', ')}`);
}

/** The user's last choice with this model, else the model's own default, else the first. */
function defaultOf(
  key: ListedParam,
  options: readonly Value[],
  modelId: string,
  mode: Mode,
  taskType?: TaskType,
) {
  const config = getCatalogModel(modelId)?.config;
  const usual = getDefaultGenerationParams(modelId, mode, {
    config: { ...config, ...getTaskTypeOverride(config, taskType) },
  });
  const read = (settings: Record<string, unknown> = {}) =>
    settings[key === 'aspectRatio' ? 'aspectRatioValue' : key];
  return (
    matchListed(read({ ...readModelSettings(modelId, mode) }), options) ??
    matchListed(read(usual), options) ??
    options[0]
  );
}

/** The settings of the run that the agent asks for. Every choice that changes the price must have been made. */
export function checkGenerateParams(
  params: CommandArgs,
  model: ModelChoice,
  mode: Mode,
  taskType: TaskType | undefined,
  /** What else is open; the first option is the default. */
  asked: readonly { key: string; label: string; options: readonly string[] }[] = [],
) {
  const policy = modelParamPolicy(model.id, taskType);
  const chosen: Record<string, unknown> = {};
  const open: { key: string; label: string; options: readonly Value[]; default?: Value }[] = asked.map(
    question => ({ ...question, default: question.options[0] }),
  );
  for (const [key, options] of Object.entries(policy) as [ListedParam, readonly Value[]][]) {
    const isGiven = comparable(params[key] ?? '') !== '';
    const isFixedSize = options.length === 1 && key.endsWith('Size');
    chosen[key] = isGiven && !isFixedSize ? matchListed(params[key], options) : options[0];
    if (chosen[key] === undefined) {
      const unit = key === 'duration' ? '（单位秒，数字）' : '';
      throw invalid(`该模型 ${key} 只支持 ${options.join(' / ')}${unit}，请改用其中之一`);
    }
    if (!isGiven && options.length > 1) {
      open.push({
        key,
        label: labels[key],
        options,
        default: defaultOf(key, options, model.id, mode, taskType),
      });
    }
  }
  if (open.length > 0) {
    const choices = open
      .map(({ key, label, options }) => `${label}（${key}：${options.join(' / ')}）`)
      .join('、');
    throw new CanvasCommandError('NEED_PARAMS', `请确认生成参数：${choices}`, {
      model: model.id,
      modelName: model.name,
      params: open,
    });
  }

  const usual = configOfRecord({ mode, apiModel: model.id, prompt: '' });
  const flags = getSnapshotParamFlags(model.id, taskType);
  const everySetting: CommandArgs = snapshotModeParams(mode, { ...usual, enableCustomSize: true }, flags);
  for (const [key, value] of Object.entries(params)) {
    if (key in labels) continue;
    const isOfItsKind =
      typeof value === typeof everySetting[key] && Array.isArray(value) === Array.isArray(everySetting[key]);
    if (!isOfItsKind)
      throw invalid(`params.${key} 的类型不对，应与 ${JSON.stringify(everySetting[key])} 同类`);
    chosen[key] = value;
  }
  // The command answers one node, and several videos would wait for a confirmation that the agent can't give.
  const counts = mode === 'IMAGE' ? [1, 2, 3, 4] : [1];
  if (!matchListed(chosen.count ?? 1, counts))
    throw invalid(`该模型 count 只支持 ${counts.join(' / ')}，请改用其中之一`);
  return { ...snapshotModeParams(mode, usual, flags), ...chosen } as Partial<RunNodeData>;
}

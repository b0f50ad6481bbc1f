import type { NodeMode } from '@/canvas/model/records';
import { DEFAULT_IMAGE_MODEL } from '@/models/definitions/modelLists';
import { type ApiProviderId, apiProviderOptions } from '../../catalogue/choices';
import { buildModelGroupIndex } from '../../catalogue/groups/currentGroups';
import { listOfferedModels } from '../../catalogue/offeredModels';
import { normalizeChannel } from '../../launch/readiness';
import { rankModelsForMode } from '../../rules/nodeModels';
import { invalid, rejected } from '../args';
import { CanvasCommandError, type CommandHandler, type ModelChoice, type ModelChoiceList } from '../records';

export function readKindArg(kind: unknown): 'IMAGE' | 'VIDEO' {
  if (kind !== 'image' && kind !== 'video') throw invalid('kind 只能是 image 或 video');
  return kind === 'image' ? 'IMAGE' : 'VIDEO';
}

export function listChannelModels(channel: ApiProviderId, mode: NodeMode): ModelChoice[] {
  const offered = listOfferedModels(channel, mode);
  const groups = buildModelGroupIndex();
  const channelName = apiProviderOptions.find(({ id }) => id === channel)?.name ?? channel;
  const ordered = channel === 'parlo' ? rankModelsForMode(mode, offered) : offered;
  return ordered.map(({ id, name }) => ({ id, name, group: groups.get(id)?.label ?? channelName }));
}

export function choiceListOf(options: ModelChoice[], preferred = DEFAULT_IMAGE_MODEL): ModelChoiceList {
  return { default: (options.find(({ id }) => id === preferred) ?? options[0])?.id, options };
}

const comparable = (text: string) => text.normalize('NFKC').replace(/\s+/g, '').toLowerCase();

/** The option that the agent names by id or by name. The user chooses the model: none is picked in their place. */
export function chooseModel(
  model: unknown,
  list: ModelChoiceList,
  texts: { ask: string; unknown: string },
): ModelChoice {
  if (model === undefined || model === '') throw new CanvasCommandError('NEED_MODEL', texts.ask, list);
  if (typeof model !== 'string') throw invalid('model 须为字符串（模型 id 或显示名）');
  const chosen =
    list.options.find(({ id }) => id === model.trim()) ??
    list.options.find(({ name }) => comparable(name) === comparable(model));
  if (!chosen) throw rejected(`模型「${model}」${texts.unknown}`, list);
  return chosen;
}

export const models: CommandHandler = ({ kind, channel }, { apiProvider }) =>
  choiceListOf(listChannelModels(normalizeChannel(channel ?? apiProvider), readKindArg(kind)));

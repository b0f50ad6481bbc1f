import { getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { openDocument } from '@/canvas/model/openDocument';
import { mediaKindLabels } from '@/common/mediaTypes';
import { isUsableText } from '@/common/texts';
import { getCatalogModel } from '../catalogue/modelCatalog';
import { expandSource } from '../launch/references/collectReferences';
import { inferTaskOf, listMissingInputs } from '../plan/lacks';
import { contextOfModel, getModelAcceptedKinds } from '../rules/referenceLimits';
import { findCommandNode, invalid, isNodeId, readParams, rejected } from './args';
import { checkGenerateParams, refuseReservedParams } from './generateParams';
import { checkReadiness, launchNode } from './launchNode';
import { choiceListOf, chooseModel, listChannelModels, readKindArg } from './reading/models';
import type { CommandArgs, CommandHandler } from './records';

function parseGenerateArgs(args: CommandArgs) {
  const { prompt, refs = [], model } = args;
  const mode = readKindArg(args.kind);
  if (!isUsableText(prompt)) throw invalid('prompt 不能为空');
  if (!Array.isArray(refs) || !refs.every(isNodeId)) throw invalid('refs 必须是节点 id 数组');
  if (model !== undefined && typeof model !== 'string') throw invalid('model 必须是字符串');
  const params = readParams(args);
  refuseReservedParams(params, mode);
  return { mode, prompt: prompt.trim(), refs: [...new Set(refs)], model, params };
}

/** The media that these nodes bring. A run must not start without one that the agent meant it to have. */
function countReferences(refs: readonly string[], modelId: string) {
  const model = getCatalogModel(modelId);
  const accepted = model && getModelAcceptedKinds(model.capabilities, contextOfModel(model));
  const { nodes } = openDocument;
  const sources = refs.map(findCommandNode).flatMap(({ id }) => openDocument.node(id) ?? []);
  const counts = { images: 0, videos: 0, audios: 0 };
  for (const { id, data } of new Set(sources.flatMap(source => expandSource(source, nodes, false)))) {
    const kind = getNodeMediaKind(data);
    if (!kind && (data.mode !== 'TEXT' || data.status === 'loading' || data.status === 'error')) {
      throw rejected(`节点 ${id} 还没有可用作参考的内容，请等它生成完成或换一个节点`);
    }
    if (kind && accepted?.[kind] === false) throw rejected(`这个模型不能用${mediaKindLabels[kind]}做参考`);
    if (kind) counts[`${kind}s`]++;
  }
  return counts;
}

/** A new picture or video from a prompt and reference nodes. Answers once the run has started. */
export const generate: CommandHandler = async (args, { projectId, apiProvider }) => {
  const { mode, prompt, refs, params, ...named } = parseGenerateArgs(args);
  checkReadiness(apiProvider);
  const list = choiceListOf(listChannelModels(apiProvider, mode));
  const model = chooseModel(named.model, list, {
    ask: '请选择生成模型',
    unknown: '不在当前渠道的可用清单内',
  });

  const inputs = { mode, modelId: model.id, counts: countReferences(refs, model.id), hasPromptInput: true };
  const taskType = inferTaskOf({ ...inputs, taskType: undefined }) ?? undefined;
  const [missing] = listMissingInputs({ ...inputs, taskType });
  if (missing) throw rejected(missing);
  const settings = { ...checkGenerateParams(params, model, mode, taskType), taskType };
  return {
    nodeId: await launchNode({ mode, model, prompt, settings, refs, feature: 'AI 助手生成' }),
    projectId,
  };
};

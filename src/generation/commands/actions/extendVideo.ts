import { createVideoExtendNodeData } from '@/canvas/model/newNodeData';
import { isUsableText } from '@/common/texts';
import { getCatalogModel } from '../../catalogue/modelCatalog';
import { configOfRecord, snapshotModeParams } from '../../launch/modeParams';
import { clampVideoConfigToModel, getSnapshotParamFlags, getTaskTypeOverride } from '../../rules/modelParams';
import { invalid, isIntegerIn, rejected } from '../args';
import { matchListed, modelParamPolicy } from '../generateParams';
import { checkReadiness, launchNode } from '../launchNode';
import { choiceListOf, chooseModel, listChannelModels } from '../reading/models';
import type { NodeAction } from './records';

const taskType = 'VIDEO_EXTEND';
const shortestSourceSeconds = 4;

export const runVideoExtendAction: NodeAction['run'] = async ({ id, data }, params) => {
  const { prompt, duration } = params;
  if (!isUsableText(prompt)) throw invalid('prompt 必填：描述视频接下来如何发展（不要重述原片）');
  if (duration !== undefined && !isIntegerIn(duration, 1, Infinity))
    throw invalid('duration 须为正整数（延长秒数）');
  const seconds = Number(data.duration);
  if (seconds > 0 && seconds < shortestSourceSeconds) {
    throw rejected(`视频需不短于 ${shortestSourceSeconds} 秒（当前约 ${Math.round(seconds)} 秒）`);
  }
  checkReadiness('parlo');

  const able = listChannelModels('parlo', 'VIDEO').filter(option =>
    getCatalogModel(option.id)?.capabilities.includes(taskType),
  );
  if (able.length === 0) throw rejected('当前没有支持视频延长的模型');
  const model = chooseModel(params.model, choiceListOf(able), {
    ask: '请选择视频延长模型',
    unknown: '不支持视频延长',
  });
  const policy = modelParamPolicy(model.id, taskType);
  if (duration !== undefined && policy.duration && !policy.duration.includes(duration)) {
    throw invalid(`该模型延长秒数只支持 ${policy.duration.join(' / ')}`);
  }

  const override = getTaskTypeOverride(getCatalogModel(model.id)?.config, taskType);
  const usual = clampVideoConfigToModel(
    configOfRecord({ mode: 'VIDEO', apiModel: model.id, prompt }),
    override,
  );
  const videoSize = String(matchListed(data.videoSize, policy.videoSize) ?? usual.videoSize);
  const config = { ...usual, videoSize, duration: duration ?? usual.duration };
  const nodeId = await launchNode({
    mode: 'VIDEO',
    model,
    prompt: prompt.trim(),
    settings: { ...snapshotModeParams('VIDEO', config, getSnapshotParamFlags(model.id, taskType)), taskType },
    refs: [id],
    feature: '视频延长',
    extraData: createVideoExtendNodeData(data),
  });
  return [nodeId];
};

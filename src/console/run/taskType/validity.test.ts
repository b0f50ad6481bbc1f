import { expect, test } from 'vitest';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import type { TaskType } from '@/models/contract/taskTypes';
import { taskTypeContext } from './context';
import { getTaskTypeUnmetText } from './unmetText';
import { getTaskTypeCountBadge } from './validity';

const tooMany = '超出上限，多余项将移入上方备选';

test.each<[string, TaskType, [number, number, number], string | null, string]>([
  ['kling-v3-omni', 'IMG2VID', [0, 0, 0], null, ''],
  ['kling-v3-omni', 'IMG2VID', [11, 2, 0], '13/5', tooMany],
  ['viduq3', 'MULTI_REF', [0, 0, 0], null, ''],
  ['veo3.1', 'IMG2VID', [0, 0, 0], null, '需要 1-3 张图片'],
  ['sora-2', 'IMG2VID', [0, 0, 0], null, '需要 1 张图片'],
  ['kling-v2-5-turbo', 'FIRST_LAST_FRAME', [2, 0, 0], '2/2', '可灵 720P 不支持首尾帧'],
  ['kling-v2-6', 'FIRST_LAST_FRAME', [2, 0, 0], '2/2', ''],
  ['volcengine-seedance-2', 'IMG2VID', [0, 0, 1], '1', ''],
  ['volcengine-seedance-2', 'FIRST_LAST_FRAME', [2, 0, 1], '2/2', tooMany],
  ['parlo-seedance-2-0', 'TXT2VID', [0, 1, 0], null, '已引用视频，请使用视频编辑/视频延长'],
  ['parlo-seedance-2-0', 'VIDEO_EDIT', [2, 1, 1], '4', ''],
  ['parlo-seedance-2-0', 'VIDEO_EXTEND', [0, 11, 0], '11/10', tooMany],
  ['parlo-kling-pro', 'VIDEO_EDIT', [1, 0, 0], '1', '需要 1 个源视频（参考图可选，≤4）'],
  ['parlo-kling-pro', 'MOTION_CONTROL', [0, 1, 0], null, '需要 1 张角色图片 + 1 个动作参考视频'],
  ['parlo-wan-2-7', 'VIDEO_EDIT', [0, 1, 0], '1', '需要 1 个源视频 + 1-3 张参考图'],
  ['parlo-minimax-voice-clone', 'VOICE_CLONE', [0, 0, 2], null, 'its label'],
])('%s, %s with %j', (modelId, type, [image, video, audio], badge, unmet) => {
  const model = getCatalogModel(modelId);
  if (!model) throw new Error(`no model ${modelId}`);
  const context = taskTypeContext(model, { image, video, audio }, '720P');
  expect([getTaskTypeCountBadge(type, context), getTaskTypeUnmetText(type, 'its label', context)]).toEqual([
    badge,
    unmet,
  ]);
});

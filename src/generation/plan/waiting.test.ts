import { group, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { registerNodeKind } from '@/canvas/model/nodeKinds';
import type { CanvasNodeData } from '@/canvas/model/records';
import type { RunWish } from './records';
import { describeWaiting } from './waiting';

const connectInstead = '本身没有画面，请连接它的截图';
registerNodeKind('comfyui', { title: '导演台', noun: '', isWorkbench: true, connectInstead, fields: [] });

const depthVideo = { sourceUrl: 'dance.mp4', sourceNodeId: 'dance' };

test.each<[CanvasNodeData, string | undefined]>([
  [{ name: '猫', status: 'loading' }, '连入的「猫」还在生成，请等它完成，或断开连线'],
  [{ name: '舞蹈', depthVideo }, '连入的「舞蹈」还在生成，请等它完成，或断开连线'],
  [{ depthVideo, video: 'depth.mp4' }, undefined],
  [{ nodeKind: 'comfyui' }, '「导演台」本身没有画面，请连接它的截图'],
  [{ nodeKind: 'comfyui', panoramaSource: 'room.png' }, undefined],
])('a run from %j is told %s', (data, expected) => {
  const source = node('n', data, { parentId: 'g' });
  const nodes = [group('g'), source];
  const told = (wish: Partial<RunWish>) => describeWaiting({ mode: 'IMAGE', ...wish } as RunWish, nodes);
  expect(told({ sources: [source] })).toBe(expected);
  // What lies in a group or is selected may be there for another reason.
  if (data.nodeKind) expect(told({ sources: nodes.slice(0, 1) })).toBeUndefined();
  if (data.nodeKind) expect(told({ sources: [source], isFromSelection: true })).toBeUndefined();
});

import { connect, node } from '@tests/builders/canvas';
import { expect, test } from 'vitest';
import { nodeImageKey } from '@/canvas/model/mentions/canvasItems';
import { boundMentionText } from '@/canvas/model/mentions/parseMentions';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasConnection, CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { readRunOptions } from '@/console/run/runOptions';
import { connectGenerationNeighbours } from '@/generation/neighbours';
import { builtInPromptTables } from '@/generation/prompt/builtInOptions';
import type { PromptTables } from '@/generation/prompt/records';
import { instantiateChain } from '@/market/chain/instantiateChain';
import { serializeChain } from '@/market/chain/serializeChain';
import { readableChain } from '@/market/publish/submission';
import { createCard } from './state/card';

const prompts: PromptTables = {
  ...builtInPromptTables,
  STYLE_PROMPTS: { ...builtInPromptTables.STYLE_PROMPTS, 'custom-preset-1': '水彩晕染' },
};

/** What a node's card would order, on a canvas with these nodes. */
function orderOf(nodeId: string, nodes: CanvasNode[], connections: CanvasConnection[], tables = prompts) {
  openDocument.change({ nodes, connections });
  const stop = connectGenerationNeighbours({
    readRunOptions: () => ({ ...readRunOptions(), prompts: tables, missingLooks: () => [] }),
  });
  const { record, lacks } = createCard(nodeId).store.getState().plan;
  stop();
  return { lacks, prompt: record.prompt, pictures: record.refImages };
}

const ran = { mode: 'IMAGE', status: 'success', apiModel: 'parlo-banana-2-lp', image: 'asset://n' } as const;
const [cat, sea] = [
  node('a', { image: 'asset://a', name: '小猫' }),
  node('b', { image: 'asset://b', name: '海边' }),
];
const of = ({ id, data }: CanvasNode) => ({
  source: 'canvas-node',
  nodeId: id,
  imageUrl: String(data.image),
  displayName: String(data.name),
});
const ming = { source: 'asset', assetId: 'ming', imageUrl: 'asset://ming', displayName: '小明' };

test.each<[string, CanvasNodeData, CanvasNode[]]>([
  [
    'looks, one of them the user’s own',
    {
      originalPrompt: '一只猫',
      suffixPrompt: '高清',
      filmFilter: '宝丽来',
      style: 'custom-preset-1',
      viewMode: '三视图',
      cameraSettings: { lens: '微距' },
    },
    [],
  ],
  [
    'a picture of the library',
    {
      originalPrompt: `${boundMentionText('小明', 'ming')}在跑步`,
      references: [{ ...ming, mentionName: '小明' }],
      cardAssets: [{ assetId: 'ming', imageUrl: 'asset://ming', displayName: '小明' }],
    },
    [],
  ],
  [
    'two connected pictures with names, and one of the library between them',
    {
      originalPrompt: '@小猫 和 @小明 在 @海边',
      mentionedNodes: { 小猫: 'a', 海边: 'b' },
      references: [ming, of(cat), of(sea)],
    },
    [cat, sea],
  ],
  [
    'pictures that the console has bound',
    {
      originalPrompt: `${boundMentionText('海边', nodeImageKey('b', 0))}的${boundMentionText('小猫', nodeImageKey('a', 0))}`,
      references: [of(cat), of(sea)],
    },
    [cat, sea],
  ],
])('the card of a recipe, and that of a work, orders what the original one does: %s', (_, data, sources) => {
  const nodes = [node('n', { ...ran, ...data }), ...sources];
  const connections = sources.map(({ id }) => connect(id, 'n'));
  const original = orderOf('n', nodes, connections);
  const recipe = serializeChain('n', nodes, connections, { prompts });
  for (const chain of [recipe, readableChain(recipe)]) {
    let next = 0;
    const made = instantiateChain(chain, { genId: () => `new${++next}`, offset: { x: 0, y: 0 } });
    const there = made.idMap.get('n') ?? '';
    expect(orderOf(there, made.nodes, made.connections, builtInPromptTables)).toEqual(original);
  }
});

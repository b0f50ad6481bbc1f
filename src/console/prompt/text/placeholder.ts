import type { NodeMode } from '@/canvas/model/records';

const wishes: Record<NodeMode, string> = {
  IMAGE: '描述你想要的画面',
  VIDEO: '描述你想要的镜头和动作',
  AUDIO: '输入要朗读的文字，或描述你想要的声音',
  TEXT: '写下你的问题或写作要求',
};
const songWish = '描述你想要的歌曲，或写下歌词';

/** The text in an empty prompt: what to write, and which signs open a picker. */
export function promptPlaceholder(
  { mode, modelId }: { mode: NodeMode; modelId: string },
  knows: { mentions: boolean; commands: boolean },
): string {
  const wish = modelId.startsWith('suno_') ? songWish : wishes[mode];
  return [wish, knows.mentions && '@ 引用素材', knows.commands && '/ 快捷功能'].filter(Boolean).join('，');
}

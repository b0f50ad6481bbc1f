import type { NodeMode } from '@/canvas/model/records';

const wishes: Record<NodeMode, string> = {
  IMAGE: '描述你想要的画面',
  VIDEO: '描述你想要的镜头和动作',
  AUDIO: '输入要朗读的文字，或描述你想要的声音',
  TEXT: '写下你的问题或写作要求',
};

/** The text in an empty prompt: what to write, and which signs open a picker. */
export function promptPlaceholder(mode: NodeMode, knows: { mentions: boolean; commands: boolean }): string {
  return [wishes[mode], knows.mentions && '@ 引用素材', knows.commands && '/ 快捷功能']
    .filter(Boolean)
    .join('，');
}

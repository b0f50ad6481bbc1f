import type { NodeMode } from '@/canvas/model/records';

/** The providers among which the console lets the user choose. */
export const apiProviderOptions = [
  { id: 'parlo', name: '官方', icon: 'provider' },
  { id: 'tavrel', name: '旧版', icon: 'provider' },
  { id: 'volcengine', name: '火山方舟', icon: 'provider' },
] as const;

export type ApiProviderId = (typeof apiProviderOptions)[number]['id'];

/** The look of a model that has none of its own. */
export const modeStyles: Record<NodeMode, { icon: string; color: string }> = {
  TEXT: { icon: 'text', color: 'blue' },
  IMAGE: { icon: 'image', color: 'yellow' },
  VIDEO: { icon: 'video', color: 'rose' },
  AUDIO: { icon: 'audio', color: 'green' },
};

const modeOption = (id: NodeMode, name: string) => ({ id, name, ...modeStyles[id] });

export const modeOptions = [
  modeOption('TEXT', '文本'),
  modeOption('IMAGE', '图片'),
  modeOption('VIDEO', '视频'),
  modeOption('AUDIO', '音频'),
] as const;

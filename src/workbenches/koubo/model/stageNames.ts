import type { KouboStageName } from '../records';

export const stageNames: Record<KouboStageName, string> = {
  script: '文案',
  voice: '配音',
  avatar: '数字人',
  subtitle: '字幕',
  final: '成片',
  cover: '封面',
};

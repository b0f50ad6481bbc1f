/** The engines that make voices on the user's wish. */
export const voiceEngines = [
  { value: 'seed-audio', label: '豆包' },
  { value: 'qwen', label: '千问' },
] as const;

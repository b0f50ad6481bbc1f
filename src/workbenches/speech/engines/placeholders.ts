/** The words that stand in an empty script. */
export function speechScriptPlaceholder(mode: string, ssml = false): string {
  if (ssml) return '输入要转换为语音的文本内容…（SSML 模式：可在下方「参数」浮层调整语速/语调/音量）';
  return mode === 'instruct'
    ? '输入要合成的文本；语气、情绪与方言由下方「语音指令」决定'
    : '输入文本，可用 [] 添加心理活动、细腻表情、肢体动作等描述，如[声音结结巴巴，但努力想表现出强硬]，让生成效果更加富有表现力';
}

/** The parts of a prompt that would spoil a panorama. */

export interface PanoramaPromptRisks {
  /**
   * This flag and the next two make adaptPromptForPanorama add sentences. The last three do not
   * affect its rewriting and serve the labels.
   */
  hasHeroSubject: boolean;
  hasShotLanguage: boolean;
  hasRigidSymmetry: boolean;
  hasDenseDetail: boolean;
  hasTextElements: boolean;
  hasPoleRiskElements: boolean;
}

interface Risk {
  label: string;
  /**
   * Tested against lower-cased text, so it must be written in lower case. A g flag would make the
   * shared expression remember its position between calls.
   */
  english: RegExp;
  /**
   * Has no word boundaries, since \b does not recognise Chinese characters as parts of words.
   */
  chinese: RegExp;
}

/**
 * The record type forces an entry for each flag. The order of the entries is also the order of the
 * labels.
 */
const risks: Record<keyof PanoramaPromptRisks, Risk> = {
  hasHeroSubject: {
    label: '强主体',
    english: /\b(in the center|centered|central|(hero|main|dominant) subject)\b/,
    chinese: /站在中央|位于中央|画面中心|正中央|居中|主角特写/,
  },
  hasShotLanguage: {
    label: '镜头语言',
    english: /\b(high-angle|low-angle|bird'?s-eye|close[- ]up|portrait shot|hero shot|key art|poster)\b/,
    chinese: /高机位|低机位|俯视|仰视|特写|海报|航拍/,
  },
  hasRigidSymmetry: {
    label: '强对称',
    english: /\b(perfectly symmetrical|symmetrical rows|rigid symmetry|mirror symmetry)\b/,
    chinese: /完全对称|对称排列|镜像对称|左右对称/,
  },
  hasDenseDetail: {
    label: '高密度细节',
    english:
      /\b(thousands of|countless|intricate (mechanical )?details|hyper-realistic|ultra detailed|dense|8k|unreal engine 5)\b/,
    chinese: /成千上万|无数|复杂机械细节|超高细节|密密麻麻/,
  },
  hasTextElements: {
    label: '文字元素',
    english: /\b(text|subtitle|typography|logo|watermark)\b/,
    chinese: /文字|字幕|标语|标志|水印|招牌字/,
  },
  hasPoleRiskElements: {
    label: '极点高风险结构',
    english:
      /\b(hanging lamps?|railings?|poles?|thin beams?|floor tiles?|dense floor texture|ceiling fixtures?)\b/,
    chinese: /吊灯|栏杆|电线杆|细梁|地砖|瓷砖/,
  },
};

export function detectPanoramaPromptRisks(prompt: string): PanoramaPromptRisks {
  const text = prompt.trim();
  // One match in either language is enough, so mixed prompts work. Flags that are not found become
  // false rather than missing.
  const found = Object.entries(risks).map(([flag, { english, chinese }]) => [
    flag,
    chinese.test(text) || english.test(text.toLowerCase()),
  ]);
  // The compiler does not check the shape here; it holds because the keys come from the risks
  // record.
  return Object.fromEntries(found);
}

export function riskLabelsOf(prompt: string): string[] {
  const found = detectPanoramaPromptRisks(prompt);
  // An empty array adds nothing to the list, so only labels of found risks remain.
  return Object.entries(risks).flatMap(([flag, { label }]) =>
    found[flag as keyof PanoramaPromptRisks] ? label : [],
  );
}

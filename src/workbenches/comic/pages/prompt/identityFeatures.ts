/** Marks by which a character is known. A drawing that leaves one out, or mirrors it, shows somebody else. */
const marks =
  /泪痣|美人痣|朱砂痣|黑痣|红痣|痣|伤疤|疤痕|刀疤|疤|胎记|纹身|刺青|花钿|雀斑|酒窝|梨涡|虎牙|异色瞳|独眼|眼罩|断眉|义肢|假肢|缺指|断指/u;

/** "无伤疤" names no mark. */
const isDenied = /(没有|不带|无)[^，。；]{0,4}(痣|疤|胎记|纹身|刺青|雀斑|酒窝)/u;

/** The phrases of a description that name such a mark, with where it is. */
export function identityFeaturesOf(description: string): string[] {
  const phrases = description
    .split(/[，,。；;、\n]+/u)
    .map(phrase => phrase.trim().slice(0, 40))
    .filter(phrase => marks.test(phrase) && !isDenied.test(phrase));
  return [...new Set(phrases)];
}

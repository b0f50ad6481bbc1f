/*
 * Rewrites a prompt for a framed picture into one for a space around the viewer. Risks are
 * detected on the prompt as given, and they decide how far the rewriting goes. A mecha as main
 * subject in a hangar gets a text of its own. Other prompts have their phrases replaced and old
 * repetitions repaired; only hero subjects, shot language or rigid symmetry add the framing
 * sentences and closing instructions. The work is plain string replacement, so the order of the
 * steps matters.
 */
import { detectPanoramaPromptRisks } from './risks';

const surroundView = 'stable surround-view environment perspective';

/** The phrases to replace. A longer one must come before those that it contains. */
const phrases: [string, string][] = [
  ['standing in the center', 'visible within the environment as a major spatial landmark'],
  ['in the center', 'within the surrounding environment'],
  [
    'high-angle wide shot',
    'surround-view floor-level environment perspective with readable left, center, and right spatial zones',
  ],
  ['high-angle', surroundView],
  ['low-angle', surroundView],
  [
    'perfectly symmetrical rows',
    'organized rows distributed across the surrounding environment with believable panoramic continuity',
  ],
  ['symmetrical rows', 'organized rows distributed with panoramic continuity'],
  ['thousands of', 'large-scale groups of'],
  ['intricate mechanical details', 'intricate but readable mechanical detail'],
  ['8k resolution', 'high production quality'],
  ['unreal engine 5 render style', 'high-end cinematic real-time rendering style'],
  ['front view', 'environment-first panoramic view'],
  ['frontal view', 'environment-first panoramic view'],
  ['站在中央', '作为场景中的主要空间标志出现在环境内'],
  ['位于中央', '作为场景中的主要空间标志出现在环境内'],
  ['高机位', '稳定的环视视角'],
  ['俯视', '稳定的环视视角'],
  ['仰视', '稳定的环视视角'],
  ['完全对称', '分布在环视空间中的有秩序连续排列'],
  ['对称排列', '分布在环视空间中的有秩序连续排列'],
  ['成千上万', '大规模'],
  ['复杂机械细节', '复杂但可读的机械细节'],
  ['超高细节', '高品质细节'],
];

/**
 * The hero replacements write this text and repair searches for it, so both must keep using the
 * same constant.
 */
const landmark = 'as one major spatial landmark';

/** Replaces a main subject by a landmark of the space. Only the first match of each is changed. */
const heroes: [string, string][] = [
  [
    'A massive, intimidating sci-fi mecha',
    `A gigantic sci-fi industrial hangar environment containing a massive intimidating mecha ${landmark}`,
  ],
  ['A massive sci-fi mecha', `A gigantic sci-fi environment containing a massive mecha ${landmark}`],
  ['A giant mecha', `A large-scale sci-fi environment containing a giant mecha ${landmark}`],
];

/**
 * Writes a fixed text in place of the prompt. Only tanks, fog, cyan and red are carried over from
 * what was given.
 */
function hangarPrompt(prompt: string): string {
  const has = (word: RegExp) => word.test(prompt);
  // 'cyan and red light' gives 'cyan and red', and red alone gives 'red'. With neither, the result
  // is empty and the palette sentence names no accents.
  const colors = [has(/\bcyan\b/i) && 'cyan', has(/\bred\b/i) && 'red'].filter(Boolean).join(' and ');
  return [
    'A gigantic, dimly lit sci-fi industrial hangar environment designed as a continuous panoramic world rather than a frontal hero image.',
    'Within the surrounding space, include one massive intimidating mecha as a major environmental landmark, not as a centered full-body poster subject.',
    has(/\btanks?\b/i)
      ? 'Distribute large-scale groups of modern main battle tanks across the hangar floor in ordered rows with believable panoramic continuity, leaving substantial readable environment on the left, center, and right sides.'
      : 'Keep the surrounding floor and structural zones readable across the left, center, and right sides of the environment.',
    `Use a stable surround-view environment perspective with readable industrial depth, metallic textures,${has(/\bfog/i) ? ' volumetric fog,' : ''} and a dark moody palette${colors && ` with ${colors} accents`}.`,
    'Do not render the mecha as a centered frontal full-body hero shot, and avoid rigid mirrored bilateral composition.',
  ].join(' ');
}

/**
 * The phrase becomes the source of a regular expression, so special characters in it would need
 * escaping. Every occurrence is replaced, whatever its case. The replacement is passed as a
 * function so that a dollar sign in it would stay literal.
 */
const replaceAny = (text: string, phrase: string, by: string) =>
  text.replace(new RegExp(phrase, 'gi'), () => by);

/** Removes repetitions from prompts that were adapted before. */
const repair = (text: string) =>
  text
    .replaceAll(`${landmark} visible within the environment as a major spatial landmark`, landmark)
    .replace(
      `A gigantic sci-fi industrial hangar environment containing a massive intimidating mecha ${landmark} of a gigantic, dimly lit industrial hangar`,
      'A gigantic, dimly lit sci-fi industrial hangar environment containing one massive intimidating mecha as a major spatial landmark',
    )
    .replaceAll('The mecha features', 'Include one mecha landmark with');

/** Adapts the description of a picture in front of the viewer into one of the space around him. */
export function adaptPromptForPanorama(given: string): string {
  const prompt = given.trim();
  // An empty result lets buildPanoramaPrompt drop the scene line.
  if (!prompt) return '';
  // This must come before the replacements, which remove the evidence: 'a castle in the center'
  // turns into 'a castle within the surrounding environment', which no longer counts as a hero
  // subject.
  const { hasHeroSubject, hasShotLanguage, hasRigidSymmetry } = detectPanoramaPromptRisks(prompt);
  // Returns before any phrase is replaced, as the fixed text needs none of the later steps.
  if (hasHeroSubject && /\bmecha\b/i.test(prompt) && /\bhangar\b/i.test(prompt)) return hangarPrompt(prompt);

  // Each pair works on the result of the pairs before it, so a replacement must not contain a
  // phrase that is listed later. The repair follows because a replaced phrase can itself complete
  // a repetition.
  let text = repair(phrases.reduce((changed, [phrase, by]) => replaceAny(changed, phrase, by), prompt));
  // Dense detail, text and pole risks do not count here. 'a lake, 8k resolution' therefore leaves
  // as 'a lake, high production quality' with no sentences around it.
  if (hasHeroSubject || hasShotLanguage || hasRigidSymmetry) {
    text = [
      'Interpret the following scene description as environment-first panoramic worldbuilding rather than a single frontal poster composition.',
      text,
      'Render it as a surrounding space with readable left, center, and right zones, where landmark subjects remain embedded in the environment instead of dominating the whole frame.',
    ].join(' ');
  }
  // Unlike the phrases, these match by exact case. A castle matches none of them and gets only the
  // closing sentences, which start with a space because they are appended directly.
  if (hasHeroSubject) {
    text = heroes.reduce((changed, [hero, by]) => changed.replace(hero, by), text);
    text +=
      ' Do not render the landmark subject as a centered frontal full-body hero shot. Keep substantial readable environment on both the left and right sides of the frame, and let the landmark subject function as part of the larger space rather than as the whole composition.';
  }
  // 'perfectly symmetrical rows of trees' comes here: its phrase is already replaced, but the flag
  // from the original prompt still adds this sentence.
  if (hasRigidSymmetry) {
    text +=
      ' Avoid perfectly mirrored bilateral composition and avoid a rigid centered parade-like layout across the full frame.';
  }
  return text;
}

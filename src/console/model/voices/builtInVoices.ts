/** The voices on offer until the back end's catalogue has been loaded once. */
import type { CatalogVoice, Gender } from './records';

/**
 * Also tells `scenesOf` which parts of a voice's scene are languages and have to be left out.
 */
export const seedAudioLanguageOrder = ['中文', '英语', '日语', '西班牙语'];

/**
 * These must be spelled as the voices' `langLabel`, by which the options are grouped.
 */
export const miniMaxGroupOrder = ['中文', '粤语', '英文', '日文', '韩文'];

/**
 * The label serves as the detail too, so a built-in voice counts as having one language and no
 * accents.
 */
const seed = (
  voice_id: string,
  name: string,
  gender: Gender,
  scene: string,
  lang_label = '中文',
): CatalogVoice => ({
  provider: 'seed-audio',
  voice_id,
  name,
  gender,
  scene,
  lang_label,
  lang_detail: lang_label,
});

export const builtInSeedAudioVoices: readonly CatalogVoice[] = [
  seed('zh_female_meilinvyou_uranus_bigtts', '魅力女友', 'female', '通用场景'),
  seed('zh_female_vv_uranus_bigtts', 'Vivi', 'female', '通用场景'),
  seed('zh_female_xiaohe_uranus_bigtts', '小何', 'female', '通用场景'),
  seed('zh_male_m191_uranus_bigtts', '云舟', 'male', '通用场景'),
  seed('zh_male_taocheng_uranus_bigtts', '小天', 'male', '通用场景'),
  seed('en_male_tim_uranus_bigtts', 'Tim', 'male', '通用场景', '英语'),
];

/**
 * Serves twice: as the whole list, in this order, while the catalogue has no MiniMax voices, and
 * as the source of names for catalogue voices that lack one.
 */
export const builtInMiniMaxNames: Readonly<Record<string, string>> = {
  Wise_Woman: '睿智女士',
  Friendly_Person: '亲切伙伴',
  Inspirational_girl: '励志少女',
  Deep_Voice_Man: '低沉男声',
  Calm_Woman: '沉静女声',
  Casual_Guy: '随性青年',
  Lively_Girl: '活泼女孩',
  Patient_Man: '耐心先生',
  Young_Knight: '少年骑士',
  Determined_Man: '坚毅男声',
  Lovely_Girl: '可爱女孩',
  Elegant_Man: '儒雅男士',
};

/*
 * Lists voices for each provider and makes a spoken sample on request. The catalogue is built anew
 * for every signed request from short tuples, and each entry carries the address of its sample on
 * this same server. A second route answers those addresses with generated speech.
 */
import type { SandboxContext } from '../context';
import { serveBytes } from '../media/shelf';
import { makeSpeech } from '../media/speech';
import { json } from '../router';
import { createAdminAccess } from '../site/adminAccess';

/**
 * The listing takes these apart by position, so a new column has to be added in both places.
 */
type Row = [
  id: string,
  name: string,
  gender: string,
  language: string,
  age: string,
  trait: string,
  scene: string,
  /** The languages of a voice that speaks more than one. */
  langDetail?: string,
];

/**
 * The key is sent as the provider and becomes part of the sample's address. A row's position
 * becomes its sort_order, so moving a row also changes its heat and publication date.
 */
const voices: Record<string, Row[]> = {
  minimax: [
    ['Wise_Woman', '睿智女士', 'female', '中文', '中年', '从容知性，适合旁白', '有声阅读'],
    ['Deep_Voice_Man', '低沉男声', 'male', '中文', '中年', '浑厚沉稳，适合纪录片', '视频配音'],
    ['Lively_Girl', '活泼女孩', 'female', '中文', '青年', '明快有朝气', '视频配音'],
    ['Young_Knight', '少年骑士', 'male', '中文', '少年', '清亮坚定', '角色扮演'],
    ['Cantonese_Host', '粤语主持', 'female', '粤语', '青年', '利落清晰', '通用场景'],
    ['English_Narrator', '英文旁白', 'male', '英文', '中年', '温暖的讲述者', '有声阅读'],
  ],
  'seed-audio': [
    ['zh_female_meilinvyou_uranus_bigtts', '魅力女友', 'female', '中文', '青年', '温柔甜美', '通用场景'],
    ['zh_female_story', '晚晴', 'female', '中文', '青年', '温柔细腻', '有声阅读、通用场景'],
    ['zh_male_news', '远山', 'male', '中文', '中年', '字正腔圆', '视频配音'],
    ['zh_female_teacher', '书瑶', 'female', '中文', '青年', '耐心亲切', '教育场景/课程'],
    ['zh_male_uncle', '老周', 'male', '中文', '老年', '沙哑，有故事', '角色扮演', '中文；方言 四川、东北'],
    [
      'zh_female_sister',
      '小满',
      'female',
      '中文',
      '青年',
      '爽朗利落',
      '角色扮演、视频配音',
      '中文；方言 四川',
    ],
    ['zh_child_bean', '豆豆', 'neutral', '中文', '儿童', '奶声奶气', '有声阅读'],
    ['zh_male_radio', '夜航', 'male', '中文', '中年', '低沉，贴近耳边', '有声阅读、视频配音'],
    ['zh_female_host', '明月', 'female', '中文', '青年', '大方得体', '通用场景', '中文、英语；方言 粤语'],
    ['en_male_host', 'Owen', 'male', '英语', '青年', '轻松自然', '通用场景', '英语、西班牙语'],
    ['en_female_news', 'Clara', 'female', '英语', '中年', '沉着清晰', '视频配音'],
    ['ja_female_drama', '千夏', 'female', '日语', '少年', '元气十足', '角色扮演', '日语、中文'],
  ],
};

/** The catalogue of voices, and a sample of any voice. Providers that it leaves out keep the studio's own lists. */
export function addVoiceRoutes({ router, site }: SandboxContext): void {
  const { signed } = createAdminAccess(site);

  router.on(
    'GET /api/voices',
    signed(({ origin }) => {
      // Positions start at 0 for each provider. The fourth row has sort_order 3, which gives a
      // heat of 111 % 100 = 11 and the date 2026-04-15. A row without langDetail repeats its
      // language label there.
      const listed = Object.entries(voices).flatMap(([provider, rows]) =>
        rows.map(
          (
            [voice_id, name, gender, lang_label, age, trait, scene, lang_detail = lang_label],
            sort_order,
          ) => ({
            provider,
            voice_id,
            name,
            gender,
            lang_label,
            age,
            trait,
            scene,
            sort_order,
            lang_detail,
            heat: (sort_order * 37) % 100,
            published_at: `2026-${String(1 + (sort_order % 9)).padStart(2, '0')}-15`,
            preview_url: `${origin}/voices/${provider}/${voice_id}.mp3`,
          }),
        ),
      );
      return json({ success: true, data: { voices: listed } });
    }),
  );

  // Needs no signature, so a plain fetch of preview_url works. The names aren't looked up in the
  // catalogue: any file name is spoken, with its extension, and the provider has no effect on the
  // text.
  router.on('GET /voices/:provider/:file', async request =>
    serveBytes(request, await makeSpeech(`你好，我是 ${request.params.file}`), 'audio/mpeg'),
  );
}

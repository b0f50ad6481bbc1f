/**
 * Holds a fixed catalogue of speech voices and answers which of them accept instructions. Each
 * voice is written as a positional tuple, and when the module loads the tuples are mapped to named
 * objects in the same order, so importers get only the objects. The instruction check reads a
 * separate list of ids that isn't derived from the tuples, so a voice added or renamed in one
 * place has to be matched by hand in the other.
 */
export interface QwenVoice {
  /** DashScope's name for the voice. */
  id: string;
  name: string;
  /**
   * `Row` takes its type from here, so a further value is added in this one place.
   */
  gender: 'female' | 'male';
  description: string;
  /** "推荐" marks the recommended voice. */
  tags: string[];
  /** Absent for Mandarin. */
  language?: string;
}

/**
 * The positions must match the destructuring in `qwenTtsVoices`. Three of the fields are plain
 * strings, so the compiler doesn't notice when two of them are swapped. `language` stands last
 * because only the end of a tuple can be left out.
 */
type Row = [
  id: string,
  name: string,
  gender: QwenVoice['gender'],
  description: string,
  tags: string[],
  language?: string,
];

/**
 * The row of Jennifer ends in 'en' and becomes an object with `language: 'en'`; the row of Cherry
 * stops after its tags, so its `language` is undefined.
 */
const rows: Row[] = [
  ['Cherry', '芊悦', 'female', '阳光积极、亲切自然小姐姐', ['推荐', '阳光', '自然']],
  ['Serena', '苏瑶', 'female', '温柔小姐姐', ['温柔', '甜美']],
  ['Ethan', '晨煦', 'male', '阳光、温暖、活力、朝气', ['阳光', '温暖', '活力']],
  ['Chelsie', '千雪', 'female', '二次元虚拟女友', ['二次元', '虚拟']],
  ['Momo', '茉兔', 'female', '撒娇搞怪，逗你开心', ['活泼', '搞怪']],
  ['Vivian', '十三', 'female', '拽拽的、可爱的小暴躁', ['个性', '可爱']],
  ['Moon', '月白', 'male', '率性帅气的月白', ['帅气', '率性']],
  ['Kai', '凯', 'male', '耳朵的一场 SPA', ['磁性', '舒适']],
  ['Nofish', '不吃鱼', 'male', '不会翘舌音的设计师', ['标准', '专业']],
  ['Bella', '萌宝', 'female', '喝酒不打醉拳的小萝莉', ['萝莉', '可爱']],
  ['Jennifer', '詹妮弗', 'female', '品牌级、电影质感般美语女声', ['美式', '专业'], 'en'],
  ['Ryan', '甜茶', 'male', '节奏拉满，戏感炸裂', ['戏剧', '张力'], 'en'],
  ['Katerina', '卡捷琳娜', 'female', '御姐音色，韵律回味十足', ['御姐', '成熟'], 'en'],
  ['Aiden', '艾登', 'male', '精通厨艺的美语大男孩', ['美式', '阳光'], 'en'],
  ['Eldric Sage', '沧明子', 'male', '沉稳睿智的老者', ['老者', '沉稳']],
  ['Mia', '乖小妹', 'female', '温顺如春水，乖巧如初雪', ['温柔', '乖巧']],
  ['Mochi', '沙小弥', 'male', '聪明伶俐的小大人', ['童声', '聪明']],
  ['Bellona', '燕铮莺', 'female', '声音洪亮，字正腔圆', ['洪亮', '专业']],
  ['Vincent', '田叔', 'male', '沙哑烟嗓，江湖豪情', ['沙哑', '江湖']],
  ['Bunny', '萌小姬', 'female', '"萌属性"爆棚的小萝莉', ['萝莉', '萌']],
  ['Neil', '阿闻', 'male', '专业的新闻主持人', ['新闻', '专业']],
  ['Elias', '墨讲师', 'female', '学科严谨，叙事技巧', ['讲师', '教育']],
  ['Arthur', '徐大爷', 'male', '质朴嗓音，奇闻异事', ['老者', '讲故事']],
  ['Nini', '邻家妹妹', 'female', '软糯嗓音，甜美可人', ['甜美', '妹妹']],
  ['Ebona', '诡婆婆', 'female', '低语如生锈的钥匙', ['神秘', '低沉']],
  ['Seren', '小婉', 'female', '温和舒缓，助你入睡', ['助眠', '温和']],
  ['Pip', '顽屁小孩', 'male', '调皮捣蛋充满童真', ['童声', '调皮']],
  ['Stella', '少女阿月', 'female', '迷糊少女音，爱与正义', ['少女', '可爱']],
  ['Maia', '四月', 'female', '知性与温柔的碰撞', ['知性', '温柔']],
  ['Bodega', '博德加', 'male', '热情的西班牙大叔', ['西班牙', '热情'], 'es'],
  ['Sonrisa', '索尼莎', 'female', '热情开朗的拉美大姐', ['拉美', '开朗'], 'es'],
  ['Alek', '阿列克', 'male', '战斗民族的冷与暖', ['俄罗斯', '冷峻'], 'ru'],
  ['Dolce', '多尔切', 'male', '慵懒的意大利大叔', ['意大利', '慵懒'], 'it'],
  ['Sohee', '素熙', 'female', '温柔开朗的韩国欧尼', ['韩国', '温柔'], 'ko'],
  ['Ono Anna', '小野杏', 'female', '鬼灵精怪的青梅竹马', ['日本', '活泼'], 'ja'],
  ['Lenn', '莱恩', 'male', '理性是底色，叛逆藏在细节', ['德国', '理性'], 'de'],
  ['Emilien', '埃米尔安', 'male', '浪漫的法国大哥哥', ['法国', '浪漫'], 'fr'],
  ['Andre', '安德雷', 'male', '声音磁性，沉稳男生', ['法国', '磁性'], 'fr'],
  ['Radio Gol', '拉迪奥·戈尔', 'male', '足球诗人，激情解说', ['足球', '激情'], 'es'],
  ['Jada', '上海-阿珍', 'female', '风风火火的沪上阿姐', ['上海话', '方言'], 'zh-sh'],
  ['Dylan', '北京-晓东', 'male', '北京胡同里长大的少年', ['北京话', '方言'], 'zh-bj'],
  ['Li', '南京-老李', 'male', '耐心的瑜伽老师', ['南京话', '方言'], 'zh-nj'],
  ['Marcus', '陕西-秦川', 'male', '面宽话短，心实声沉', ['陕西话', '方言'], 'zh-shanxi'],
  ['Roy', '闽南-阿杰', 'male', '诙谐直爽、市井活泼', ['闽南语', '方言'], 'zh-min'],
  ['Peter', '天津-李彼得', 'male', '天津相声，专业捧哏', ['天津话', '相声'], 'zh-tj'],
  ['Sunny', '四川-晴儿', 'female', '甜到你心里的川妹子', ['四川话', '甜美'], 'zh-sc'],
  ['Eric', '四川-程川', 'male', '跳脱市井的成都男子', ['四川话', '成都'], 'zh-sc'],
  ['Rocky', '粤语-阿强', 'male', '幽默风趣，在线陪聊', ['粤语', '幽默'], 'zh-yue'],
  ['Kiki', '粤语-阿清', 'female', '甜美的港妹闺蜜', ['粤语', '甜美'], 'zh-yue'],
];

/** The voices that follow instructions. The service refuses the others beside them, and even without any. */
const instructable =
  'Cherry,Serena,Ethan,Chelsie,Momo,Vivian,Moon,Maia,Kai,Nofish,Bella,Eldric Sage,Mia,Mochi,Bellona,Vincent,Bunny,Neil,Elias,Arthur,Nini,Seren,Pip,Stella'.split(
    ',',
  );

/**
 * Compares the whole id, case included: 'Eldric Sage' gives true, while 'cherry', 'Jennifer' and
 * an id that isn't in the catalogue give false. The list is split at bare commas without trimming,
 * so a space after a comma would become part of the id.
 */
export const takesInstructions = (voiceId: string): boolean => instructable.includes(voiceId);

/** Qwen-TTS's ready-made voices, in the order of the picker. */
export const qwenTtsVoices: readonly QwenVoice[] = rows.map(
  ([id, name, gender, description, tags, language]) => ({ id, name, gender, description, tags, language }),
);

export interface CosyVoiceVoice {
  id: string;
  name: string;
  nameEn?: string;
  gender: 'male' | 'female' | 'neutral';
  language: string[];
  tags: string[];
  trait?: string;
  age?: string;
  category?: string;
  /** Whether it takes SSML, takes an instruction, and gives the times of its words. */
  ssml?: boolean;
  instruct?: boolean;
  timestamp?: boolean;
  instructConfig?: unknown;
}

const voice = (
  id: string,
  name: string,
  gender: CosyVoiceVoice['gender'],
  trait: string,
  category: string,
  more: Partial<CosyVoiceVoice> = {},
): CosyVoiceVoice => ({
  id,
  name,
  gender,
  trait,
  category,
  language: ['zh', 'en'],
  tags: [category],
  ssml: true,
  timestamp: true,
  ...more,
});

/** The voices of the model "cosyvoice-v3-plus". */
export const cosyVoicePlusVoices: readonly CosyVoiceVoice[] = [
  voice('longanyang', '龙安洋', 'male', '阳光大男孩', '社交陪伴', { instruct: true }),
  voice('longanhuan', '龙安欢', 'female', '欢脱元气女', '社交陪伴', { instruct: true }),
];

const genderTags = { male: '男', female: '女', neutral: '中性' };

function withCompletedTags(entry: CosyVoiceVoice): CosyVoiceVoice {
  const languageTags = entry.language.map(code => (code.startsWith('zh') ? '中文音色' : '国际音色'));
  return { ...entry, tags: [...new Set([...entry.tags, genderTags[entry.gender], ...languageTags])] };
}

export const cosyVoiceVoices: readonly CosyVoiceVoice[] = [
  ...cosyVoicePlusVoices,
  voice('longhuhu_v3', '龙呼呼', 'female', '天真烂漫女童', '童声', { instruct: true }),
  voice('longxiaochun_v3', '龙小淳', 'female', '知性积极女', '语音助手'),
  voice('longxiaoxia_v3', '龙小夏', 'female', '沉稳权威女', '语音助手'),
  voice('longcheng_v3', '龙橙', 'male', '智慧青年男', '社交陪伴'),
  voice('longwan_v3', '龙婉', 'female', '细腻柔声女', '社交陪伴'),
  voice('longshu_v3', '龙书', 'male', '沉稳青年男', '新闻播报'),
  voice('longshuo_v3', '龙硕', 'male', '博才干练男', '新闻播报'),
  voice('longmiao_v3', '龙妙', 'female', '抑扬顿挫女', '有声书'),
  voice('longsanshu_v3', '龙三叔', 'male', '沉稳质感男', '有声书'),
  voice('longanyue_v3', '龙安粤', 'male', '欢脱粤语男', '方言', { language: ['zh-yue'] }),
].map(withCompletedTags);

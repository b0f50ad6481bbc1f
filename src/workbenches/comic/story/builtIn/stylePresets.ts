export interface StylePreset {
  styleId: string;
  name: string;
  subtitle: string;
  /** The style's words in a prompt. */
  content: string;
}

/** The built-in styles. Their sample pictures are drawn by scripts/comicStyles. */
export const stylePresets: readonly StylePreset[] = [
  {
    styleId: 'style_dark',
    name: '暗黑系青年漫画风格',
    subtitle: '高反差、硬朗线条，适合悬疑与复仇',
    content:
      '暗黑系青年漫画，写实比例，硬朗有力的墨线，大面积纯黑与冷色低饱和上色，侧逆光勾出人物轮廓，空气里有尘雾与颗粒，气氛压抑而有张力。',
  },
  {
    styleId: 'style_guoman',
    name: '国漫风格',
    subtitle: '东方五官、华丽光效，适合玄幻与逆袭',
    content:
      '现代国产漫画，东方五官，线条干净流畅，厚涂与平涂结合，服饰纹样精致，金色与青色光效点缀，色彩明亮，画面大气。',
  },
  {
    styleId: 'style_korean',
    name: '韩系条漫风格',
    subtitle: '细腻肤色、时尚造型，适合都市与恋爱',
    content:
      '韩系条漫，修长身形，五官精致，细线条近似无描边，柔和渐变上色，皮肤通透，穿搭时髦，背景简洁，带轻微柔光与散景。',
  },
  {
    styleId: 'style_shonen',
    name: '热血少年漫画风格',
    subtitle: '速度线、大动态，适合战斗与竞技',
    content:
      '热血少年漫画，粗细变化强烈的墨线，夸张透视与大幅度动作，速度线和冲击波，高饱和撞色，表情张力十足，构图倾斜有力。',
  },
  {
    styleId: 'style_shoujo',
    name: '少女漫画风格',
    subtitle: '大眼睛、花与星光，适合校园与恋爱',
    content:
      '少女漫画，明亮大眼与长睫毛，纤细柔软的线条，粉彩色调，花瓣、星点与网点纸装饰，留白多，情绪细腻浪漫。',
  },
  {
    styleId: 'style_shinkai',
    name: '光影动画电影风格',
    subtitle: '通透天空与逆光，适合青春与离别',
    content:
      '日系动画电影，通透的天空与层叠云朵，强烈逆光和镜头光晕，背景细节极其丰富，色彩清澈饱满，人物平涂、边缘有暖色轮廓光。',
  },
  {
    styleId: 'style_cel',
    name: '赛璐璐动画风格',
    subtitle: '两层阴影、干净色块，适合各类剧情',
    content:
      '赛璐璐动画，均匀清晰的描边，两层硬边阴影，纯净色块，高光简洁，背景为手绘水粉，整体像电视动画截图。',
  },
  {
    styleId: 'style_3d_anime',
    name: '3D 动漫风格',
    subtitle: '卡通渲染立体人物，适合冒险与奇幻',
    content:
      '三渲二动漫，立体模型配卡通着色，细描边，柔和的两段阴影，大眼睛与整洁发束，材质简化，场景明快，光线通透。',
  },
  {
    styleId: 'style_3d_cg',
    name: '3D CG 影视风格',
    subtitle: '写实材质与电影布光，适合科幻与史诗',
    content:
      '影视级三维 CG，写实人物比例，皮肤、金属与织物材质真实，体积光与景深明显，冷暖对比布光，宽银幕般的宏大场景。',
  },
  {
    styleId: 'style_3d_render',
    name: '3D 卡通渲染风格',
    subtitle: '圆润可爱、玩具质感，适合童话与喜剧',
    content:
      '三维卡通渲染，圆润的造型与夸张的表情，柔软的哑光材质，全局光照，糖果般的暖色，像一部合家欢动画长片。',
  },
  {
    styleId: 'style_american',
    name: '美式漫画风格',
    subtitle: '粗墨线、半调网点，适合英雄与犯罪',
    content:
      '美式漫画，粗重墨线与大块黑影，肌肉结构分明，半调网点纹理，红黄蓝高对比配色，英雄式仰视构图，印刷质感。',
  },
  {
    styleId: 'style_bw',
    name: '黑白漫画风格',
    subtitle: '墨线加网点纸，经典单行本质感',
    content: '黑白漫画单行本，只用黑、白与灰度网点纸，墨线锐利，排线细密，黑白块面分布讲究，没有任何彩色。',
  },
  {
    styleId: 'style_bw_narrative',
    name: '黑白叙事风格',
    subtitle: '粗粝笔触、大量留白，适合现实题材',
    content:
      '黑白叙事漫画，粗粝的干笔与炭笔质感，大量留白和沉默的远景，人物朴素真实，明暗克制，像一本严肃的图像小说，没有任何彩色。',
  },
  {
    styleId: 'style_ink',
    name: '水墨风格',
    subtitle: '浓淡墨色、写意山水，适合古风与志怪',
    content:
      '中国水墨，浓淡干湿分明的墨色，写意笔触与宣纸纹理，大片留白，山水云雾虚实相生，只以少量朱红点睛。',
  },
  {
    styleId: 'style_wuxia',
    name: '武侠风格',
    subtitle: '衣袂翻飞、刀光剑影，适合江湖恩怨',
    content:
      '武侠漫画，遒劲的毛笔线条，衣袂与长发随风翻飞，刀光剑气以飞白表现，苍茫的山野、竹林与客栈，赭石与墨绿的沉稳色调。',
  },
  {
    styleId: 'style_watercolor',
    name: '水彩风格',
    subtitle: '透明晕染、纸张纹理，适合治愈与回忆',
    content: '透明水彩，湿画法自然晕染，轻淡的铅笔线稿，可见纸张纹理与水痕，颜色清透，边缘松动，气氛温柔。',
  },
  {
    styleId: 'style_hand_drawn',
    name: '手绘插画风格',
    subtitle: '彩铅与蜡笔笔触，适合绘本与日常',
    content:
      '手绘插画，彩铅与蜡笔的可见笔触，线条随意而有温度，造型略微变形，颜色质朴，像一本精心绘制的绘本。',
  },
  {
    styleId: 'style_warm_life',
    name: '温暖生活风格',
    subtitle: '午后阳光、烟火气，适合亲情与美食',
    content:
      '温暖的生活漫画，午后斜阳般的暖黄色调，圆润亲切的人物，屋内陈设和食物细节丰富，线条柔和，充满烟火气。',
  },
  {
    styleId: 'style_chibi',
    name: 'Q 版风格',
    subtitle: '二到三头身、表情夸张，适合搞笑短篇',
    content: 'Q 版漫画，二到三头身，大头大眼，四肢短小，表情符号化且夸张，粗圆描边，明快的糖果色，背景极简。',
  },
  {
    styleId: 'style_minimal',
    name: '极简线条风格',
    subtitle: '单线与少量色块，适合职场与寓言',
    content:
      '极简漫画，粗细一致的单线条，人物概括为简单形状，全画面不超过三种平涂颜色，背景大面积留空，幽默而克制。',
  },
  {
    styleId: 'style_photo',
    name: '写实照片风格',
    subtitle: '真人质感、电影镜头，适合都市短剧',
    content:
      '写实摄影质感，真人比例与自然肤质，电影镜头的景深和布光，真实的街景与室内，色调统一，像一部短剧的剧照。',
  },
];

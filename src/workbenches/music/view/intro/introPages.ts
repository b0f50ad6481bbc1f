import { AudioLines, type LucideIcon, Music, Share2, WandSparkles } from 'lucide-react';

interface IntroPage {
  icon: LucideIcon;
  title: string;
  lines: readonly string[];
}

export const introPages: readonly IntroPage[] = [
  {
    icon: Music,
    title: '一句话写一首歌',
    lines: [
      '在「歌曲创作」里描述你想要的音乐，选择风格和模型，就能得到完整的歌曲。',
      '歌词和歌名可以自己写，也可以留空，由 AI 完成。',
    ],
  },
  {
    icon: WandSparkles,
    title: '改编已有的音乐',
    lines: [
      '在「歌曲改编」里选一首作品、画布上的音频或资产库里的音乐作为参考。',
      '可以保留旋律、换一种风格、改变节奏，也可以重新填词。',
    ],
  },
  {
    icon: AudioLines,
    title: '在后台生成',
    lines: [
      '关闭工作台，甚至退出 Tavrel，已提交的歌曲都会继续生成。',
      '完成的作品保存在「音乐库」里，所有项目都能使用。',
    ],
  },
  {
    icon: Share2,
    title: '用到你的作品里',
    lines: ['把歌曲作为音频或视频插入画布，下载到本机，或保存到资产库。', '还可以把一首歌分离成多条音轨。'],
  },
];

interface Opener {
  title: string;
  hint: string;
  /** The text for the composer. */
  text: string;
}

/** Ways to begin a conversation. The first is about the selected node, if there is one. */
export const openersFor = (selectedName?: string): Opener[] => [
  {
    title: '为选中节点写提示词',
    hint: '3 版运镜方案，可直接填入中控台',
    text: selectedName
      ? `为选中的「${selectedName}」写 3 版图生视频运镜提示词`
      : '为当前画面写 3 版图生视频运镜提示词',
  },
  {
    title: '构思分镜',
    hint: '按当前项目主题出 6 镜结构',
    text: '以「雨夜霓虹」为主题，帮我构思一组 6 镜分镜',
  },
  { title: '润色文案', hint: '口播 / 海报 / 标题打磨', text: '把这段口播润色得更口语化：' },
  { title: '片场百科', hint: '术语与手法答疑', text: '解释一下什么是升格镜头，什么时候用？' },
];

import type { BridgeParams, BridgeResult, HostSound } from '@/common/cutBridge/methods';

/**
 * The sounds that come with the studio, by the names of their files, which the build synthesises. Cuts store those
 * names and favourites the places in this list, so a new sound goes at the end.
 */
export const builtInSounds = {
  whoosh: { name: '呼啸转场', duration: 0.9, tags: '转场 风声 whoosh' },
  swipe: { name: '快速划过', duration: 0.35, tags: '转场 嗖 swipe' },
  riser: { name: '渐强上升', duration: 2.5, tags: '转场 悬念 riser' },
  impact: { name: '低沉重击', duration: 2, tags: '转场 电影 撞击 impact' },
  ding: { name: '叮', duration: 1.4, tags: '提示 铃声 ding' },
  pop: { name: '气泡弹出', duration: 0.2, tags: '提示 界面 pop' },
  click: { name: '鼠标点击', duration: 0.2, tags: '界面 按键 click' },
  success: { name: '成功提示', duration: 1.2, tags: '提示 正确 完成 success' },
  error: { name: '错误提示', duration: 0.6, tags: '提示 失败 error' },
  message: { name: '新消息', duration: 0.8, tags: '提示 通知 手机 message' },
  coin: { name: '金币', duration: 0.6, tags: '游戏 得分 coin' },
  sparkle: { name: '魔法闪光', duration: 1.8, tags: '梦幻 星星 sparkle' },
  shutter: { name: '相机快门', duration: 0.3, tags: '生活 拍照 camera' },
  typing: { name: '键盘打字', duration: 2, tags: '生活 办公 typing' },
  clock: { name: '时钟滴答', duration: 4, tags: '生活 时间 clock' },
  doorbell: { name: '门铃', duration: 2.2, tags: '生活 铃声 叮咚 doorbell' },
  heartbeat: { name: '心跳', duration: 3.2, tags: '紧张 悬念 heartbeat' },
  countdown: { name: '倒计时', duration: 3.8, tags: '提示 时间 countdown' },
  bleep: { name: '消音哔声', duration: 0.8, tags: '综艺 屏蔽 bleep' },
  boing: { name: '弹簧', duration: 0.8, tags: '综艺 搞笑 卡通 boing' },
  laser: { name: '激光', duration: 0.5, tags: '游戏 科幻 laser' },
  glitch: { name: '信号故障', duration: 0.8, tags: '转场 科幻 glitch' },
  wind: { name: '风声', duration: 5, tags: '自然 环境 wind' },
  waves: { name: '海浪', duration: 6, tags: '自然 环境 大海 waves' },
};

const PAGE_SIZE = 20;

const sounds = Object.entries(builtInSounds).map(
  ([file, { name, duration, tags }], index): HostSound => ({
    id: index + 1,
    name,
    duration,
    tags: tags.split(' '),
    username: '内置音效',
    license: '可商用',
    // Relative to the editor's page, whose origin may differ from one device to the next.
    previewUrl: `./sounds/${file}.wav`,
  }),
);

/** Each word of the query has to be in the name or in a tag. */
export function searchSounds({ query, page }: BridgeParams<'sounds.search'>): BridgeResult<'sounds.search'> {
  const words = query.toLowerCase().split(/\s+/);
  const matches = sounds.filter(({ name, tags }) =>
    words.every(word => [name, ...tags].some(text => text.includes(word))),
  );
  const end = page * PAGE_SIZE;
  return {
    results: matches.slice(end - PAGE_SIZE, end),
    next: end < matches.length ? page + 1 : null,
    count: matches.length,
  };
}

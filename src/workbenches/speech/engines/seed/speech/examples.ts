import type { SeedSpeechDoc } from './document';

interface Example {
  label: string;
  doc: Partial<SeedSpeechDoc>;
}

/** Texts to begin with, for one voice. */
const spoken: readonly Example[] = [
  {
    label: '旁白',
    doc: { text: '夜色慢慢落下来，整座城市亮起了灯。他站在窗前，第一次觉得自己离家这么远。' },
  },
  { label: '广告', doc: { text: '[充满活力]新品上市！现在下单，立享八折，还等什么？' } },
  {
    label: '课堂',
    doc: { text: '同学们好，今天我们来认识一位特别的朋友——光。它跑得有多快呢？' },
  },
];

const inTurn = (label: string, first: string, second: string): Example => ({
  label,
  doc: {
    turns: [
      { slot: 1, text: first },
      { slot: 2, text: second },
    ],
  },
});

const dialogues: readonly Example[] = [
  inTurn('重逢', '好久不见，你一点都没变。', '你倒是变了，比从前爱笑了。'),
  inTurn('访谈', '当初为什么想拍这部片子？', '因为外婆总说，海边的灯塔会替人记事。'),
  inTurn('客服', '您好，请问有什么可以帮您？', '我昨天买的耳机，今天一边没有声音了。'),
];

/** The examples for an empty page; none once the user has written something. */
export function examplesFor({ dialog, turns, text }: SeedSpeechDoc): readonly Example[] {
  if (dialog) return turns.some(turn => turn.text) ? [] : dialogues;
  return text ? [] : spoken;
}

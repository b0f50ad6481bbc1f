import type { KouboComposeRequest } from '@/common/bridge/kouboApi';
import { piecesOf } from '@/common/speechText';
import { subtitleStyleMetrics, subtitleStyleOf } from '@/common/subtitleStyles';

/** Comes along: ffmpeg can't read the Chinese fonts of every system. Seen from the application's folder. */
export const subtitleFontFile = 'node_modules/@embedpdf/fonts-sc/fonts/NotoSansHans-Regular.otf';

/** The font's name in the file, and how high its lines are: a style's size means lines. */
const font = { name: 'Noto Sans S Chinese Regular', lineHeight: 1.386 };

const wide = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Hangul}\u3000-\u303f\uff00-\uffef—…“”‘’]/u;
/** Signs that never begin a line. */
const closing = /[\p{Pe}\p{Pf}，。！？；：、,.!?;:…%]/u;

/** In widths of a Chinese character. */
const widthOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (wide.test(character) ? 1 : 0.56), 0);

/** Lines of at most so many Chinese characters. Words stay whole, and no line begins with a closing mark. */
export function wrapSubtitle(text: string, longest: number): string[] {
  const lines: string[] = [];
  let line = '';
  for (const piece of piecesOf(text)) {
    const isFull = line !== '' && widthOf(line + piece.trimEnd()) > longest;
    if (!isFull || closing.test(piece[0] ?? '')) {
      line += piece;
      continue;
    }
    lines.push(line.trim());
    line = piece.trimStart();
  }
  return [...lines, line.trim()].filter(Boolean);
}

/** Emoji would be crossed boxes: subtitles are drawn without colour fonts. */
const withoutEmoji = (text: string) =>
  text.replace(/\p{Emoji_Presentation}|\p{Extended_Pictographic}\ufe0f|\ufe0f|\u200d|\u20e3/gu, '');

/** Line breaks would become lines of the file, braces commands, and a backslash has no escape of its own. */
const escapeText = (text: string) =>
  text.replace(/\s+/g, ' ').replace(/\\/g, '\\\u2060').replace(/\{/g, '\\{');

function assTime(seconds: number): string {
  const hundredths = Math.max(0, Math.round(seconds * 100));
  const parts = [Math.floor(hundredths / 6000) % 60, Math.floor(hundredths / 100) % 60].map(part =>
    String(part).padStart(2, '0'),
  );
  return `${Math.floor(hundredths / 360_000)}:${parts.join(':')}.${String(hundredths % 100).padStart(2, '0')}`;
}

/** "#RRGGBB" in the order that the format wants. */
function assColour(colour = ''): string {
  const [, red = 'FF', green = 'FF', blue = 'FF'] = /^#(..)(..)(..)$/.exec(colour) ?? [];
  return `&H00${blue}${green}${red}`.toUpperCase();
}

type SubtitleRequest = Pick<
  KouboComposeRequest,
  'subtitles' | 'subtitleStyleId' | 'subtitleColor' | 'outputWidth' | 'outputHeight'
>;

/** The subtitles as a file that ffmpeg burns into a film. */
export function buildAssSubtitles({
  subtitles,
  subtitleStyleId,
  subtitleColor,
  outputWidth,
  outputHeight,
}: SubtitleRequest): string {
  const { fontSize, outline, marginLR, marginV } = subtitleStyleMetrics(subtitleStyleOf(subtitleStyleId), {
    width: outputWidth,
    height: outputHeight,
  });
  const longest = (outputWidth - 2 * marginLR) / fontSize;
  const style = [
    'Default',
    font.name,
    Math.round(fontSize * font.lineHeight),
    assColour(subtitleColor),
    ...['&H00000000', '&H00000000', 0, 0, 1, Math.round(outline * 10) / 10, 0, 2],
    ...[marginLR, marginLR, marginV, 1],
  ];
  return [
    '[Script Info]',
    'ScriptType: v4.00+',
    `PlayResX: ${outputWidth}`,
    `PlayResY: ${outputHeight}`,
    'WrapStyle: 0',
    'ScaledBorderAndShadow: yes',
    '',
    '[V4+ Styles]',
    'Format: Name, Fontname, Fontsize, PrimaryColour, OutlineColour, BackColour, Bold, Italic, BorderStyle, Outline, Shadow, Alignment, MarginL, MarginR, MarginV, Encoding',
    `Style: ${style.join(',')}`,
    '',
    '[Events]',
    'Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text',
    ...subtitles.flatMap(({ start, end, text }) => {
      const lines = wrapSubtitle(withoutEmoji(text).replace(/\s+/g, ' ').trim(), longest).map(escapeText);
      if (lines.length === 0) return [];
      return `Dialogue: 0,${assTime(start)},${assTime(end)},Default,,0,0,0,,${lines.join('\\N')}`;
    }),
    '',
  ].join('\n');
}

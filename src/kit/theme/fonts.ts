export interface ThemeFont {
  key: string;
  label: string;
  /** The value of `--font-display`. */
  family: string;
}

export const defaultFont: ThemeFont = {
  key: 'sans',
  label: '黑体',
  family: '"PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC", "Noto Sans SC", system-ui, sans-serif',
};

/** Fonts of the system; each ends in one that every system has. */
export const themeFonts: readonly ThemeFont[] = [
  defaultFont,
  {
    key: 'serif',
    label: '宋体',
    family: '"Songti SC", "Noto Serif CJK SC", "Source Han Serif SC", SimSun, serif',
  },
  { key: 'kai', label: '楷体', family: '"Kaiti SC", KaiTi, STKaiti, "AR PL UKai CN", serif' },
  {
    key: 'mono',
    label: '等宽',
    family: '"JetBrains Mono", "Sarasa Mono SC", Menlo, Consolas, "Noto Sans Mono CJK SC", monospace',
  },
];

/** The key of the font with this `--font-display`. */
export function fontKeyOf(family: string | undefined): string {
  return themeFonts.find(font => font.family === family)?.key ?? defaultFont.key;
}

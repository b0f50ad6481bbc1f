/** Decides the alphas of translucent colours, and which style rules of the page apply. */
export type ThemeFamily = 'dark' | 'eye-care' | 'light';

/** The colours that a theme chooses; every other token follows from them. tokens.css tells what each is for. */
export type ThemeColor =
  | '--bg-app'
  | '--surface-0'
  | '--surface-1'
  | '--surface-2'
  | '--surface-3'
  | '--text-1'
  | '--text-2'
  | '--text-3'
  | '--border'
  | '--border-strong'
  | '--brand'
  | '--brand-strong'
  | StateColor;

type StateColor = '--ok' | '--info' | '--err' | '--rec';

interface SystemTheme {
  label: string;
  description: string;
  group: 'base' | 'dark' | 'light';
  family: ThemeFamily;
  colors: Record<Exclude<ThemeColor, StateColor>, string>;
}

/**
 * Surfaces stay close to neutral grey, since people judge colours beside them; only the accents differ clearly. Every
 * text colour reads on every surface.
 */
export const systemThemes = {
  dark: {
    label: '深色',
    description: '中性深灰，长时间创作不累眼',
    group: 'base',
    family: 'dark',
    colors: {
      '--bg-app': '#0a0a0e',
      '--surface-0': '#101014',
      '--surface-1': '#17171b',
      '--surface-2': '#1f1f23',
      '--surface-3': '#2a2a2e',
      '--text-1': '#f4f4f6',
      '--text-2': '#bdbdc4',
      '--text-3': '#a4a4ac',
      '--border': '#2c2c30',
      '--border-strong': '#4a4a4f',
      '--brand': '#98a6ea',
      '--brand-strong': '#acb9f9',
    },
  },
  light: {
    label: '浅色',
    description: '干净的浅灰界面，适合明亮环境',
    group: 'base',
    family: 'light',
    colors: {
      '--bg-app': '#f3f3f5',
      '--surface-0': '#f5f5f7',
      '--surface-1': '#fbfbfc',
      '--surface-2': '#fdfdfe',
      '--surface-3': '#dfdfe1',
      '--text-1': '#1a1b1c',
      '--text-2': '#47484a',
      '--text-3': '#5b5c5e',
      '--border': '#dadbdc',
      '--border-strong': '#bbbcbe',
      '--brand': '#4759b7',
      '--brand-strong': '#3847a4',
    },
  },
  'eye-care': {
    label: '护眼',
    description: '低蓝光的暖纸色',
    group: 'base',
    family: 'eye-care',
    colors: {
      '--bg-app': '#eae6d8',
      '--surface-0': '#ece8db',
      '--surface-1': '#f1eee3',
      '--surface-2': '#f4f2e8',
      '--surface-3': '#d7d3c3',
      '--text-1': '#1d1b13',
      '--text-2': '#4b483d',
      '--text-3': '#5f5c51',
      '--border': '#d2cebd',
      '--border-strong': '#b5b09c',
      '--brand': '#3a6343',
      '--brand-strong': '#295233',
    },
  },
  graphite: {
    label: '石墨',
    description: '纯中性灰，调色时不干扰判断',
    group: 'dark',
    family: 'dark',
    colors: {
      '--bg-app': '#1c1c1c',
      '--surface-0': '#222222',
      '--surface-1': '#292929',
      '--surface-2': '#313131',
      '--surface-3': '#3b3b3b',
      '--text-1': '#f4f4f4',
      '--text-2': '#bebebe',
      '--text-3': '#a4a4a4',
      '--border': '#3d3d3d',
      '--border-strong': '#595959',
      '--brand': '#8cb6db',
      '--brand-strong': '#a2c9ec',
    },
  },
  ink: {
    label: '墨',
    description: '接近纯黑，米白点缀',
    group: 'dark',
    family: 'dark',
    colors: {
      '--bg-app': '#060605',
      '--surface-0': '#0b0b0a',
      '--surface-1': '#121211',
      '--surface-2': '#1a1a19',
      '--surface-3': '#252524',
      '--text-1': '#f4f4f2',
      '--text-2': '#bebebc',
      '--text-3': '#a5a4a3',
      '--border': '#272726',
      '--border-strong': '#454544',
      '--brand': '#dcd0b8',
      '--brand-strong': '#eee3cd',
    },
  },
  ocean: {
    label: '深海',
    description: '微蓝的暗色，青色点缀',
    group: 'dark',
    family: 'dark',
    colors: {
      '--bg-app': '#090f14',
      '--surface-0': '#0f151a',
      '--surface-1': '#161d22',
      '--surface-2': '#1e252a',
      '--surface-3': '#293036',
      '--text-1': '#f1f4f6',
      '--text-2': '#b7bfc5',
      '--text-3': '#9da6ad',
      '--border': '#2b3237',
      '--border-strong': '#485056',
      '--brand': '#68bedf',
      '--brand-strong': '#83d1ef',
    },
  },
  forest: {
    label: '松林',
    description: '微绿的暗色，松针色点缀',
    group: 'dark',
    family: 'dark',
    colors: {
      '--bg-app': '#0b100d',
      '--surface-0': '#111613',
      '--surface-1': '#181d1a',
      '--surface-2': '#202522',
      '--surface-3': '#2b312d',
      '--text-1': '#f2f5f3',
      '--text-2': '#b7c0bb',
      '--text-3': '#9da7a2',
      '--border': '#2d322f',
      '--border-strong': '#4b514d',
      '--brand': '#80c6a1',
      '--brand-strong': '#98d8b5',
    },
  },
  ember: {
    label: '余烬',
    description: '微暖的暗色，琥珀点缀',
    group: 'dark',
    family: 'dark',
    colors: {
      '--bg-app': '#110d0b',
      '--surface-0': '#181311',
      '--surface-1': '#1f1b18',
      '--surface-2': '#272320',
      '--surface-3': '#332e2b',
      '--text-1': '#f6f3f1',
      '--text-2': '#c3bcb8',
      '--text-3': '#aba39e',
      '--border': '#34302d',
      '--border-strong': '#534e4b',
      '--brand': '#e59f6f',
      '--brand-strong': '#f5b487',
    },
  },
  plum: {
    label: '紫檀',
    description: '微紫的暗色，淡玫点缀',
    group: 'dark',
    family: 'dark',
    colors: {
      '--bg-app': '#110d10',
      '--surface-0': '#171317',
      '--surface-1': '#1e1a1e',
      '--surface-2': '#272226',
      '--surface-3': '#322d31',
      '--text-1': '#f5f3f5',
      '--text-2': '#c2bbc1',
      '--text-3': '#aaa2a9',
      '--border': '#342f33',
      '--border-strong': '#524d52',
      '--brand': '#dd99bf',
      '--brand-strong': '#eeaed1',
    },
  },
  slate: {
    label: '青石',
    description: '较浅的蓝灰，青绿点缀',
    group: 'dark',
    family: 'dark',
    colors: {
      '--bg-app': '#191f26',
      '--surface-0': '#1f252c',
      '--surface-1': '#262c33',
      '--surface-2': '#2e343b',
      '--surface-3': '#383e46',
      '--text-1': '#f2f4f6',
      '--text-2': '#b9bec6',
      '--text-3': '#9fa5ad',
      '--border': '#3a4048',
      '--border-strong': '#565d65',
      '--brand': '#77c8c3',
      '--brand-strong': '#91dad5',
    },
  },
  dawn: {
    label: '晨曦',
    description: '暖白底，陶土色点缀',
    group: 'light',
    family: 'light',
    colors: {
      '--bg-app': '#f8f1ed',
      '--surface-0': '#faf3ef',
      '--surface-1': '#fcf9f7',
      '--surface-2': '#fefcfb',
      '--surface-3': '#e5ddd8',
      '--text-1': '#211914',
      '--text-2': '#50453f',
      '--text-3': '#655953',
      '--border': '#e1d8d3',
      '--border-strong': '#c3b9b3',
      '--brand': '#a24b36',
      '--brand-strong': '#8e3a25',
    },
  },
  cloud: {
    label: '云',
    description: '冷灰底，雾蓝点缀',
    group: 'light',
    family: 'light',
    colors: {
      '--bg-app': '#e9edf1',
      '--surface-0': '#eceff3',
      '--surface-1': '#f3f4f6',
      '--surface-2': '#f6f7f8',
      '--surface-3': '#d5dade',
      '--text-1': '#171b1f',
      '--text-2': '#43484e',
      '--text-3': '#575d63',
      '--border': '#d0d5da',
      '--border-strong': '#b1b6bc',
      '--brand': '#27668e',
      '--brand-strong': '#12557c',
    },
  },
  day: {
    label: '白昼',
    description: '最亮的纯白，蓝色点缀',
    group: 'light',
    family: 'light',
    colors: {
      '--bg-app': '#fafafa',
      '--surface-0': '#fcfcfc',
      '--surface-1': '#ffffff',
      '--surface-2': '#ffffff',
      '--surface-3': '#e6e6e6',
      '--text-1': '#1b1b1b',
      '--text-2': '#484848',
      '--text-3': '#5c5c5c',
      '--border': '#e1e1e1',
      '--border-strong': '#c2c2c2',
      '--brand': '#2063bf',
      '--brand-strong': '#0850ab',
    },
  },
  meadow: {
    label: '草甸',
    description: '淡绿底，草叶色点缀',
    group: 'light',
    family: 'light',
    colors: {
      '--bg-app': '#edf2ec',
      '--surface-0': '#eff3ee',
      '--surface-1': '#f6f8f6',
      '--surface-2': '#f9faf9',
      '--surface-3': '#d9ded8',
      '--text-1': '#171c16',
      '--text-2': '#434a42',
      '--text-3': '#585f56',
      '--border': '#d4d9d3',
      '--border-strong': '#b5bbb3',
      '--brand': '#296944',
      '--brand-strong': '#155834',
    },
  },
} as const satisfies Record<string, SystemTheme>;

export type SystemThemeId = keyof typeof systemThemes;

/** The same meaning keeps the same colour in every theme of a brightness. */
export const stateColors: Record<ThemeFamily, Record<StateColor, string>> = {
  dark: { '--ok': '#73ce95', '--info': '#79bee6', '--err': '#f47a79', '--rec': '#f0ab55' },
  'eye-care': { '--ok': '#1f6b41', '--info': '#176490', '--err': '#b02a2d', '--rec': '#9c4700' },
  light: { '--ok': '#1f6b41', '--info': '#176490', '--err': '#b02a2d', '--rec': '#9c4700' },
};

export const themeGroupTitles = { base: '基础', dark: '暗色个性', light: '亮色个性' } as const;

export const DEFAULT_THEME: SystemThemeId = 'dark';

export const systemThemeIds = Object.keys(systemThemes) as SystemThemeId[];

export function isSystemTheme(id: string): id is SystemThemeId {
  return Object.hasOwn(systemThemes, id);
}

/*
 * Holds the list of flags that can be offered as stickers, with a Chinese name for each. The
 * compact code lists are expanded once, when the module is loaded: countries by region first, then
 * organisations, which have no region.
 */
import type { RegionId } from './regions';

export interface Country {
  code: string;
  name: string;
  region?: RegionId;
}

/**
 * Codes are parted by exactly one space. A double space would yield an empty code, for which
 * Intl.DisplayNames throws while the module loads. The Record type demands a list for every
 * RegionId.
 */
const codesByRegion: Record<RegionId, string> = {
  'East Asia': 'cn hk mo tw jp kp kr mn',
  'Southeast Asia': 'bn id kh la mm my ph sg th tl vn',
  'South Asia': 'af bd bt dg in io lk mv np pk',
  'Central Asia': 'kg kz tj tm uz',
  'Middle East': 'ae am az bh ge il iq ir jo kw lb om ps qa sa sy tr ye',
  'Western Europe': 'at be ch de fr li lu mc nl',
  'Northern Europe': 'ax dk ee fi gb gb-eng gb-nir gb-sct gb-wls gg ie im is je lt lv no se sj',
  'Southern Europe': 'ad al ba cy es es-ct es-ga es-pv gi gr hr it me mk mt pt rs si sm va xk',
  'Eastern Europe': 'bg by cz hu md pl ro ru sk ua',
  'North America': 'ca mx us',
  'Central America': 'bz cp cr gt hn ni pa sv',
  Caribbean: 'ag ai aw bb bl bq bs cu cw dm do gd gp ht jm kn ky lc mf mq ms pr sx tc tt vc vg vi',
  'South America': 'ar bo br cl co ec fk gf gy pe py sr uy ve',
  'North Africa': 'dz eg eh ly ma sd tn',
  'Sub-Saharan Africa':
    'ao bf bi bj bw cd cf cg ci cm cv dj er et ga gh gm gn gq gw ke km lr ls mg ml mr mu mw mz na ne ng re rw sc sl sn so ss st sz td tg tz ug yt za zm zw',
  Oceania: 'as au cc ck cx fj fm gu ki mh mp nc nf nr nu nz pf pg pn pw sb tk to tv um vu wf ws',
  'North Atlantic': 'bm fo gl pm',
  'Atlantic Ocean': 'ic sh sh-ac sh-hl sh-ta',
  Antarctica: 'aq bv gs hm tf',
};

const organisations = 'un eu asean arab cefta eac pc';

/** Names for flags whose region the browser can't name. */
const ownNames: Record<string, string> = {
  arab: '阿拉伯国家联盟',
  asean: '东盟',
  cefta: '中欧自由贸易协定',
  eac: '东非共同体',
  'es-ct': '加泰罗尼亚',
  'es-ga': '加利西亚',
  'es-pv': '巴斯克',
  'gb-eng': '英格兰',
  'gb-nir': '北爱尔兰',
  'gb-sct': '苏格兰',
  'gb-wls': '威尔士',
  pc: '太平洋共同体',
  'sh-ac': '阿森松岛',
  'sh-hl': '圣赫勒拿岛',
  'sh-ta': '特里斯坦-达库尼亚',
};

const regionNames = new Intl.DisplayNames('zh-CN', { type: 'region' });

/**
 * Own names are looked up first, and not just for wording: `of` throws a RangeError for codes that
 * aren't region codes, such as 'GB-ENG' or 'ASEAN'. A new code of that kind needs an entry in
 * ownNames.
 */
const countriesOf = (codes: string, region?: RegionId): Country[] =>
  codes
    .split(' ')
    .map(code => ({ code, region, name: ownNames[code] ?? regionNames.of(code.toUpperCase()) ?? code }));

/**
 * Searches and browsing keep this order. Without a region, organisations are found by name or code
 * but not by a region query.
 */
export const COUNTRIES: readonly Country[] = [
  ...Object.entries(codesByRegion).flatMap(([region, codes]) => countriesOf(codes, region as RegionId)),
  ...countriesOf(organisations),
];

interface SharePlatform {
  platform: string;
  domains: readonly string[];
}

const shareLinkPlatforms: readonly SharePlatform[] = [
  { platform: '抖音', domains: ['douyin.com', 'iesdouyin.com'] },
  { platform: '快手', domains: ['kuaishou.com', 'gifshow.com'] },
  { platform: '小红书', domains: ['xiaohongshu.com', 'xhslink.com'] },
];

/** The platform that a host belongs to. */
export const platformOf = (hostname: string): string | undefined => {
  const host = hostname.toLowerCase().replace(/\.$/, '');
  return shareLinkPlatforms.find(({ domains }) =>
    domains.some(domain => host === domain || host.endsWith(`.${domain}`)),
  )?.platform;
};

export interface ShareLink {
  url: URL;
  platform: string;
}

/** The link in what an application copies: a caption, the link and a word on what to do with it. */
export function parseShareLink(pasted: unknown): ShareLink {
  const text = typeof pasted === 'string' ? pasted.trim() : '';
  // Links are ASCII: what follows one without a space between is Chinese.
  const found = /https?:\/\/[^\s<>"'\u0080-\uffff]+/i.exec(text)?.[0] ?? text;
  const address = found.replace(/[，。；、!！?？)\]}>〉》]+$/, '');
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !/^https?:$/.test(url.protocol)) throw new Error('请输入有效的短视频分享链接');
  const platform = platformOf(url.hostname);
  if (!platform) throw new Error('目前仅支持抖音、快手和小红书公开分享链接');
  return { url, platform };
}

/** Where a platform sends links that have expired. */
export const isHomePage = ({ hostname, pathname }: URL): boolean =>
  platformOf(hostname) !== undefined && /^\/(explore|home|discover|recommend|new-reco)?\/?$/.test(pathname);

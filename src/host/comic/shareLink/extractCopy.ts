/*
 * Answers a request for the words behind a share link. The pasted text is parsed into a link, then
 * the sources are tried in order: yt-dlp where there is a path to it, then the public page. The
 * first one with a non-empty text wins. What fails in parsing or extraction comes back as `ok:
 * false` with a message.
 */
import type { ShareLinkCopy } from '@/common/bridge/comicApi';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import type { ChannelRegistry } from '../../channels';
import type { Installation } from '../../installation';
import type { HostServices } from '../../services';
import type { PageCopy } from './copyText';
import { parseShareLink, type ShareLink } from './platforms';
import { extractFromSharePage } from './sharePage';
import { extractWithYtDlp } from './ytDlp';

interface CopySources {
  installation: Installation;
  /** Undefined where the program isn't there. */
  ytDlpPath: string | undefined;
}

async function copyOf(link: ShareLink, { installation, ytDlpPath }: CopySources): Promise<ShareLinkCopy> {
  const roads: { source: 'yt-dlp' | 'web'; extract(): Promise<PageCopy> }[] = [
    ...(ytDlpPath
      ? [{ source: 'yt-dlp' as const, extract: () => extractWithYtDlp(link.url, ytDlpPath) }]
      : []),
    { source: 'web', extract: () => extractFromSharePage(link, installation) },
  ];
  const { platform } = link;
  let reason = '';
  for (const { source, extract } of roads) {
    try {
      const { text, title } = await extract();
      // An empty text is no answer, so the next source gets its turn. It leaves `reason` as it
      // was.
      if (text) return { ok: true, text, title, platform, source };
    } catch (error) {
      // The first failure with a message stays: when both sources fail, the user reads that of
      // yt-dlp. Masking comes before the cut, which could otherwise leave half a secret that the
      // mask no longer recognizes.
      reason ||= maskSecrets(errorMessage(error)).slice(0, 180);
    }
  }
  const why = reason || '链接中没有公开文案';
  return {
    ok: false,
    error: `未能从该${platform}链接提取公开文案：${why}。可改为直接粘贴字幕或口播文案。`,
  };
}

/** The words of the film behind a share link, which stands somewhere in the text. */
export async function extractShareLinkCopy(text: unknown, sources: CopySources): Promise<ShareLinkCopy> {
  try {
    return await copyOf(parseShareLink(text), sources);
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
}

export function registerShareLinkHandlers(
  channels: ChannelRegistry,
  { installation, getYtDlpPath }: Pick<HostServices, 'installation' | 'getYtDlpPath'>,
): void {
  const answer = (text: unknown) =>
    extractShareLinkCopy(text, {
      installation,
      // yt-dlp knows nothing of practice pages.
      ytDlpPath: installation.sharePages ? undefined : getYtDlpPath(),
    });
  channels.handle('comicExtractVideoCopy', answer);
  channels.handle('extractVideoCopy', answer);
}

import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { comicToast } from '../../editor/projectEdits';
import { appendComicLog } from '../../project/comicProject';
import { patchComic } from '../../project/patch';

/** The public text behind a share link. Nothing when there is none, which the user is told here. */
export async function extractShareCopy(nodeId: string, link: string): Promise<string | undefined> {
  if (!link.trim()) {
    comicToast('请先粘贴短视频分享链接');
    return undefined;
  }
  const { comicExtractVideoCopy: extract } = platformHost.process;
  if (platformHost.kind !== 'desktop' || !extract) {
    await promptDesktopOnly('链接提取文案');
    return undefined;
  }
  try {
    const answer = await extract(link.trim());
    if (!answer.ok) {
      toast.error(answer.error);
      return undefined;
    }
    const { platform, source, title, text } = answer;
    patchComic(nodeId, ({ logs }) => ({
      logs: appendComicLog(
        logs,
        'info',
        `[${platform}] 文案提取成功（来源：${source}）· ${title || '无标题'}`,
      ),
    }));
    comicToast(`文案提取成功（${platform} · ${source}）`);
    return text;
  } catch (failure) {
    toast.failure('提取失败', failure);
    return undefined;
  }
}

import { ChevronRight, Sparkles } from 'lucide-react';
import { useId, useState } from 'react';
import { create } from 'zustand';
import { resetWithAccount } from '@/account/accountChange';
import { formatBytes } from '@/common/formatBytes';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { drafts } from '@/kit/drafts';
import { readAccountId } from '@/platform/identity';
import { currentProject } from '@/projects/open/openProject';
import { useComicScope, useComicWorkbench } from '../../editor/comicState';
import { comicToast } from '../../editor/projectEdits';
import { activeScope, type ComicScope } from '../../project/chapters';
import { currentComic, patchComicScope } from '../../project/patch';
import { comicParts, useComicRun } from '../../project/runs';
import { extractShareCopy } from './extractCopy';
import { withoutVideoMarker, withVideoMarker } from './localVideo';
import styles from './rewrite.module.css';
import { rewriteStory } from './rewriteStory';

interface Tools {
  /** The comic's key, with its project: copies of a project share their node ids. */
  comic: string;
  isOpen: boolean;
  link: string;
  /** The extracted text. `copyScope` is the chapter that was open when the user asked for it. */
  copy: string;
  copyScope?: ComicScope;
  isExtracting: boolean;
  /** The chosen film. `scope` is the chapter whose story has the film's marker. */
  video?: { name: string; type: string; size: number; scope: ComicScope };
}

const comicKey = (nodeId: string) => `${currentProject()?.id}/${nodeId}`;

const draftOf = (comic: string) => `comic-copy/${comic}`;

const closed = (comic: string): Tools => ({
  comic,
  isOpen: false,
  isExtracting: false,
  video: undefined,
  ...drafts.read<Pick<Tools, 'link' | 'copy' | 'copyScope'>>(draftOf(comic), { link: '', copy: '' }),
});

/** The panel's fields for the open comic. A store keeps them while the user looks at another step. */
const useTools = create<Tools>(() => closed(''));
resetWithAccount(() => useTools.setState(closed('')));
function change(fields: Partial<Tools>) {
  useTools.setState(fields);
  const { comic, link, copy, copyScope } = useTools.getState();
  if (link || copy) drafts.write(draftOf(comic), { link, copy, copyScope });
  else drafts.remove(draftOf(comic));
}

async function extract(nodeId: string, link: string) {
  change({ isExtracting: true });
  const comic = comicKey(nodeId);
  const accountId = readAccountId();
  const copyScope = activeScope(currentComic(nodeId));
  const copy = await extractShareCopy(nodeId, link);
  const isHere = useTools.getState().comic === comic && [accountId, ''].includes(readAccountId());
  if (isHere) change({ isExtracting: false, ...(copy && { copy, copyScope }) });
  // The user has opened another comic, or another account has logged in: the text waits as a draft.
  else if (copy) drafts.write(draftOf(comic), { link, copy, copyScope }, accountId);
}

const changeStory = (nodeId: string, scope: ComicScope, edit: (story: string) => string) =>
  patchComicScope(nodeId, scope, ({ meta }) => ({
    meta: { ...meta, sourceText: edit(meta.sourceText ?? '') },
  }));

function addVideo(nodeId: string, { name, type, size }: File) {
  if (type && !type.startsWith('video/')) return comicToast('请选择视频文件（video/*）');
  const scope = activeScope(currentComic(nodeId));
  if (!changeStory(nodeId, scope, story => withVideoMarker(story, name))) return undefined;
  change({ video: { name, type: type || '未知类型', size, scope } });
  return comicToast('已选择本地视频 · 请手动粘贴字幕 / 口播文案');
}

function removeVideo(nodeId: string, { name, scope }: NonNullable<Tools['video']>) {
  changeStory(nodeId, scope, story => withoutVideoMarker(story, name));
  change({ video: undefined });
  comicToast('已移除本地视频');
}

/** Turns the text of a novel or a film into a story that suits a comic. */
export function RewritePanel() {
  const { nodeId } = useComicWorkbench();
  const scope = useComicScope();
  const stored = useTools();
  const tools = stored.comic === comicKey(nodeId) ? stored : closed(comicKey(nodeId));
  const { isOpen, link, isExtracting, video } = tools;
  const copy = tools.copyScope === scope ? tools.copy : '';
  const isPlanning = useComicRun(nodeId, comicParts.plan(scope)) !== undefined;
  const isRewriting = useComicRun(nodeId, comicParts.rewrite(scope)) !== undefined;
  const linkId = useId();
  /** Keeps the field while the user has emptied it to paste another text. */
  const [isInCopy, setInCopy] = useState(false);
  return (
    <section className={styles.panel}>
      <button
        type="button"
        className={styles.toggle}
        aria-expanded={isOpen}
        onClick={() => change({ ...tools, isOpen: !isOpen })}
      >
        <ChevronRight size={14} aria-hidden />
        <strong>AI改文</strong>
        <span className="cx-cut">（将小说原文改写为短视频爆款文案，自动接续前章）</span>
      </button>
      {isOpen && (
        <div className={styles.tools}>
          <label htmlFor={linkId}>提取公开短视频文案（抖音/快手/小红书，受平台限制）</label>
          <div className={`cx-row ${styles.row}`}>
            <TextField
              id={linkId}
              placeholder="粘贴短视频分享链接…"
              value={link}
              onChange={typed => change({ link: typed })}
            />
            <Button
              variant="secondary"
              loading={isExtracting}
              disabled={isPlanning}
              onClick={() => void extract(nodeId, link)}
            >
              {isExtracting ? '提取中…' : '提取'}
            </Button>
            <FileButton accept="video/*" disabled={isPlanning} onChoose={file => addVideo(nodeId, file)}>
              添加手动文案提示
            </FileButton>
          </div>
          {video && (
            <div className={`cx-row ${styles.row}`}>
              <span>
                已选 {video.name} · {video.type} · {formatBytes(video.size)} · 不上传、不解析
              </span>
              <Button size="sm" variant="ghost" onClick={() => removeVideo(nodeId, video)}>
                移除视频
              </Button>
            </div>
          )}
          {(copy || isInCopy) && (
            <TextArea
              rows={5}
              aria-label="提取到的文案"
              placeholder="提取到的文案会显示在这里，可手动修改后再改写……"
              value={copy}
              onChange={typed => change({ copy: typed })}
              onFocus={() => setInCopy(true)}
              onBlur={() => setInCopy(false)}
            />
          )}
          <div className={`cx-row ${styles.row}`}>
            <Button
              iconLeft={<Sparkles />}
              loading={isRewriting}
              disabled={isPlanning}
              onClick={() => rewriteStory(nodeId, copy)}
            >
              {isRewriting ? '改写中…' : '开始改写'}
            </Button>
            <small>
              {copy.trim() && '将改写上面提取的文案，替换下方的故事内容。'}
              改写完成后自动填入下方故事内容，你可以手动修改后再生成漫画。原文可以恢复。
            </small>
          </div>
        </div>
      )}
    </section>
  );
}

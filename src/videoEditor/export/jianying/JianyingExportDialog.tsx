/*
 * Shows the panel that exports a draft, or a note when there is no bridge to the desktop host.
 * DraftPanel runs the hook that holds the export's state and draws one view for each status: the
 * wait, the offer with its folder and buttons, the progress, or the report of what stayed behind.
 * The buttons call back into the hook, and its next status picks the next view. Only the report's
 * closing button calls onDone.
 */
import { CircleCheck } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { ProgressBar } from '@/kit/status/ProgressBar';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { useEditor } from '../../core/hooks/useEditor';
import shared from '../dialog/exportDialog.module.css';
import { describeDropped } from './droppedFeatures';
import styles from './jianying.module.css';
import { type DoneDraft, useDraftExport } from './useDraftExport';

const desktopOnly = <p className="cx-note">剪映草稿需要在Tavrel桌面版里导出。</p>;

export function JianyingExportDialog({ bridge, onDone }: { bridge?: WorkbenchBridge; onDone: () => void }) {
  return (
    <div className={shared.block}>
      {bridge ? <DraftPanel bridge={bridge} onDone={onDone} /> : desktopOnly}
    </div>
  );
}

/**
 * Kept apart from the dialog because the hook needs a bridge, which the dialog may lack, and React
 * forbids calling a hook conditionally.
 */
function DraftPanel({ bridge, onDone }: { bridge: WorkbenchBridge; onDone: () => void }) {
  const draft = useDraftExport(bridge);
  const { status } = draft;
  switch (status.kind) {
    case 'loading':
      return <p className="cx-note">正在查找剪映草稿目录…</p>;
    case 'unsupported':
      return desktopOnly;
    case 'idle':
      return <DraftOffer {...draft} />;
    case 'exporting':
      // Progress is a fraction of 1: at 0.426 the text reads 43%, while the bar gets the unrounded
      // 42.6.
      return (
        <>
          <p className={shared.figures}>正在生成剪映草稿 {Math.round(status.progress * 100)}%</p>
          <ProgressBar value={status.progress * 100} />
        </>
      );
    case 'done':
      return (
        <>
          <DraftReport {...status} />
          <div className={shared.buttons}>
            <Button variant="secondary" onClick={() => draft.reveal(status.path)}>
              在文件夹中显示
            </Button>
            <Button onClick={onDone}>完成</Button>
          </div>
        </>
      );
  }
}

function DraftOffer({
  root,
  isPicking,
  changeRoot,
  exportToJianying,
  saveAs,
}: ReturnType<typeof useDraftExport>) {
  // An empty timeline turns off both export buttons but leaves the folder open to change; a picker
  // that is open turns off all three.
  const isEmpty = useEditor(({ timeline }) => timeline.getTotalDuration() === 0);
  return (
    <>
      <div className={shared.noted}>
        <div className={styles.label}>
          剪映草稿目录
          <Button size="sm" variant="ghost" className={styles.link} disabled={isPicking} onClick={changeRoot}>
            更改
          </Button>
        </div>
        {root ? (
          <p className="cx-cut cx-second" title={root}>
            {root}
          </p>
        ) : (
          <p className={shared.hint}>没找到剪映，点「更改」选择剪映的草稿目录</p>
        )}
      </div>
      <p className="cx-note">
        不渲染视频，直接生成剪映能打开的草稿；特效、调色等带不过去的内容，导出后会逐条列出。
      </p>
      {isEmpty && <p className={shared.hint}>时间线是空的，先放点素材再导出。</p>}
      <div className={shared.buttons}>
        <Button disabled={isEmpty || isPicking} onClick={exportToJianying}>
          导出到剪映
        </Button>
        <Button variant="secondary" disabled={isEmpty || isPicking} onClick={saveAs}>
          另存到…
        </Button>
      </div>
    </>
  );
}

/**
 * The kind is the React key of a line, so `dropped` must hold one entry per kind. The target picks
 * the closing hint: relinking for a draft saved elsewhere, a restart for one in the usual folder.
 */
function DraftReport({ path, dropped, target }: DoneDraft) {
  return (
    <>
      <div role="status" className={shared.noted}>
        <p className={styles.done}>
          <CircleCheck size={16} />
          已导出剪映草稿
        </p>
        <p className={shared.copyable}>{path}</p>
      </div>
      {dropped.length > 0 ? (
        <div className={shared.noted}>
          <p>以下内容没有带过去：</p>
          <ul className={styles.dropped}>
            {dropped.map(entry => (
              <li key={entry.kind}>{describeDropped(entry)}</li>
            ))}
          </ul>
        </div>
      ) : (
        <p>时间线上的内容都已带过去。</p>
      )}
      <p className="cx-note">
        {target === 'saveAs'
          ? '素材用的是绝对路径，拷到其他电脑后需要在剪映里重新链接素材。'
          : '在剪映草稿列表里没看到时，重启剪映刷新一下。'}
      </p>
    </>
  );
}

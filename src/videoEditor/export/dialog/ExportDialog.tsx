/*
 * Shows the export panel and switches its content with the state of the run: the settings first,
 * then the progress of the export, then that of the delivery, or an error panel if the run failed.
 * The run's state comes from the editor's project and the dialog store, and `start` hands the
 * current choices to `runExport`. The choices and the cover are held here, above the parts that
 * get swapped, so they are still there after a failure or a cancelled run.
 */
import { X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { zLayers } from '@/kit/zLayers';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import { useEditor } from '../../core/hooks/useEditor';
import { isAudioOnlyFormat } from '../../model/exports';
import { useExportCover } from '../cover/useExportCover';
import { useExportDialogStore } from '../exportDialogStore';
import { JianyingExportDialog } from '../jianying/JianyingExportDialog';
import { askBeforeStop, cancelExportRun, runExport } from '../runExport';
import { ExportErrorPanel } from './ExportErrorPanel';
import { DeliveryProgress, ExportProgress } from './ExportProgress';
import { ExportSections } from './ExportSections';
import styles from './exportDialog.module.css';
import { useExportChoices } from './useExportChoices';

/** On one of the dialog's controls the space bar presses it; elsewhere it plays the cut. */
function keepSpaceBar(event: KeyboardEvent) {
  // Only stops the event on its way up; the browser still presses the button. With the panel
  // itself focused, the key passes through.
  if (event.key === ' ' && event.target instanceof HTMLButtonElement) event.stopPropagation();
}

/** Floats over the editor, which stays in use. */
export function ExportDialog({ bridge, onClose }: { bridge?: WorkbenchBridge; onClose: () => void }) {
  const editor = useEditor();
  const isExporting = useEditor(({ project }) => project.getExportState().isExporting);
  const result = useEditor(({ project }) => project.getExportState().result);
  const { busy, stage } = useExportDialogStore();
  const choices = useExportChoices();
  const cover = useExportCover();
  const panel = useRef<HTMLDivElement>(null);

  // The button that opens it stands outside the frame, and takes the keys with it.
  useEffect(() => panel.current?.focus(), []);

  const { format, quality, includeAudio, destinations } = choices;
  const hasDestination = destinations.canvas || destinations.device;
  const isEmpty = useEditor(({ timeline }) => timeline.getTotalDuration() === 0);
  // A film without pictures needs no cover, so a missing one doesn't hold it back.
  const lacksCover = !isAudioOnlyFormat({ format }) && cover.isMissingImage;
  // Used by the export button and by the retry of the error panel, so a retry runs with the same
  // choices.
  const start = () =>
    runExport({
      editor,
      bridge,
      destinations,
      options: { format, quality, includeAudio, ...cover.exportCover },
    });

  // Shared by the header and the error panel, which takes the header's place.
  const closeButton = (
    <IconButton size="sm" label="关闭导出面板" disabled={busy} onClick={onClose}>
      <X />
    </IconButton>
  );

  // The Jianying export has its own controls, so the checks on destination, cover and empty
  // timeline apply only to the other branch.
  const footer = choices.isJianying ? (
    <JianyingExportDialog bridge={bridge} onDone={onClose} />
  ) : (
    <div className={styles.block}>
      {isEmpty && <p className={styles.hint}>时间线还是空的</p>}
      {!hasDestination && <p className={styles.hint}>请先在上方选择成片要去哪里</p>}
      {lacksCover && <p className={styles.hint}>请先选择封面图片，或取消「设置封面」</p>}
      <Button disabled={stage !== 'idle' || isEmpty || !hasDestination || lacksCover} onClick={start}>
        导出
      </Button>
    </div>
  );

  function content() {
    // The export is checked before the delivery, so its progress is what shows if both hold.
    if (isExporting) return <ExportProgress />;
    if (stage === 'delivering') return <DeliveryProgress />;
    return (
      <>
        <ExportSections bridge={bridge} choices={choices} cover={cover} />
        <footer className={styles.footer}>{footer}</footer>
      </>
    );
  }

  // The tab index of -1 lets the panel take focus from code without becoming a stop for the Tab
  // key. A cancelled run isn't treated as a failure and leads back to the settings.
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label="导出项目"
      tabIndex={-1}
      className={styles.dialog}
      style={{ zIndex: zLayers.DRAWER }}
      onKeyDown={keepSpaceBar}
    >
      {result && !result.success && !result.cancelled ? (
        <ExportErrorPanel
          error={result.error || '未知错误'}
          onRetry={start}
          onBack={() => editor.project.clearExportState()}
          closeButton={closeButton}
        />
      ) : (
        <>
          <header className={styles.header}>
            <h2>{isExporting || stage === 'delivering' ? '正在导出项目' : '导出项目'}</h2>
            {isExporting && (
              <Button
                size="sm"
                variant="secondary"
                onClick={() => askBeforeStop(() => cancelExportRun(editor))}
              >
                取消
              </Button>
            )}
            {closeButton}
          </header>
          {content()}
        </>
      )}
    </div>
  );
}

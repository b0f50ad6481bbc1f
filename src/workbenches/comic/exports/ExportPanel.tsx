import { AudioLines, Images, type LucideIcon } from 'lucide-react';
import { useMemo, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { isVoiceOutdated } from '../cast/voices/voiceBatch';
import { useComic, useComicWorkbench } from '../editor/comicState';
import { comicParts, useComicRun } from '../project/runs';
import { ComicExportDialog } from './dialogs/ComicExportDialog';
import { VoiceoverExportDialog } from './dialogs/VoiceoverExportDialog';
import { exportPageImages, exportProject, exportVoiceoverAudio, exportVoiceoverText } from './exportActions';
import { exportedPages } from './exportedComic';
import styles from './exports.module.css';

interface ExportProps {
  Icon: LucideIcon;
  title: string;
  facts: string;
  disabled: boolean;
  onOpen(): void;
}

const Export = ({ Icon, title, facts, disabled, onOpen }: ExportProps) => (
  <section className={styles.export}>
    <Icon aria-hidden />
    <span>
      <strong>{title}</strong>
      <small className="cx-note">{facts}</small>
    </span>
    <Button variant="secondary" size="sm" disabled={disabled} onClick={onOpen}>
      导出{title}
    </Button>
  </section>
);

const ofThem = (count: number, what: string) => (count > 0 ? `，其中 ${count} 页${what}` : '');

/** 导出: the comic's pictures and voices as files. A novel is exported with all of its chapters. */
export function ExportPanel() {
  const { nodeId } = useComicWorkbench();
  const meta = useComic(comic => comic.meta);
  const all = useComic(comic => comic.pages);
  const pages = useMemo(() => exportedPages({ meta, pages: all }), [meta, all]);
  const isExporting = useComicRun(nodeId, comicParts.exports) !== undefined;
  const [dialog, setDialog] = useState<'pages' | 'voices'>();
  const drawn = pages.flatMap(({ pageNo, image, status }) =>
    image ? [{ pageNo, image, isOutdated: status !== 'done' }] : [],
  );
  const outdated = drawn.filter(({ isOutdated }) => isOutdated).length;
  const audioCount = pages.filter(({ voiceoverAudio }) => voiceoverAudio).length;
  const settings = useComic(comic => comic.settings);
  const outdatedVoices = pages.filter(page => isVoiceOutdated(page, { settings })).length;
  // The panels beside this one show a single chapter, so the button says that it exports all.
  const whole = meta.workMode === 'long' ? '全部章节 ' : '';
  const close = () => setDialog(undefined);
  const closing =
    <Args extends unknown[]>(action: (...args: Args) => void) =>
    (...args: Args) => {
      close();
      action(...args);
    };

  return (
    <div className={styles.panel}>
      <h3>导出</h3>
      <Export
        Icon={Images}
        title="漫画"
        facts={`${whole}${pages.length} 页 · ${drawn.length} 张成图${ofThem(outdated, '待重新生成')}`}
        disabled={pages.length === 0 || isExporting}
        onOpen={() => setDialog('pages')}
      />
      <Export
        Icon={AudioLines}
        title="配音"
        facts={
          audioCount > 0
            ? `${whole}${audioCount} 页有配音${ofThem(outdatedVoices, '配音已过时')}`
            : '可先导出文案'
        }
        disabled={pages.length === 0 || isExporting}
        onOpen={() => setDialog('voices')}
      />
      <p role="status" className={styles.status}>
        {isExporting && '正在导出，页数多时需要一会儿…'}
      </p>
      {dialog === 'pages' && (
        <ComicExportDialog
          imageOptions={drawn}
          onExportImages={closing((pageNos: number[]) => exportPageImages(nodeId, pageNos))}
          onExportProject={closing(() => exportProject(nodeId))}
          onClose={close}
        />
      )}
      {dialog === 'voices' && (
        <VoiceoverExportDialog
          audioCount={audioCount}
          onExportText={closing(() => exportVoiceoverText(nodeId))}
          onExportAudio={closing(() => exportVoiceoverAudio(nodeId))}
          onClose={close}
        />
      )}
    </div>
  );
}

import { TriangleAlert } from 'lucide-react';
import { useId, useMemo, useState } from 'react';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import { Button } from '@/kit/controls/Button';
import { TextArea } from '@/kit/controls/TextArea';
import { Modal } from '@/kit/overlays/Modal';
import { currentProject } from '@/projects/open/openProject';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { comicParts, useComicOrderNote, useComicRun } from '../../project/runs';
import { Versions } from '../dialogs/Versions';
import { coverPromptOf, drawCover, restoreCover, useCoverErrors } from './cover';
import styles from './cover.module.css';
import { exportComicCover } from './exportCover';

export function CoverDialog({ onClose }: { onClose(): void }) {
  const { nodeId } = useComicWorkbench();
  const comic = useComic(whole => whole);
  const { fullPrompt, styleName, modelId } = useMemo(() => coverPromptOf(comic), [comic]);
  const isDrawing = useComicRun(nodeId, comicParts.cover) !== undefined;
  const note = useComicOrderNote(nodeId, comicParts.cover);
  const error = useCoverErrors(errors => errors[nodeId]);
  const { image, history = [] } = comic.cover ?? {};
  const [isLookingBack, setLookingBack] = useState(false);
  const shown = useDisplayMediaUrl(image);
  const promptId = useId();
  return (
    <Modal
      open
      scrimClosable
      width={680}
      title="封面生成"
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            关闭
          </Button>
          {history.length > 0 && (
            <Button variant="secondary" onClick={() => setLookingBack(true)}>
              历史 ·{history.length}
            </Button>
          )}
          <Button
            variant="secondary"
            disabled={!image || isDrawing}
            title={image ? '导出封面图到本地' : '暂无封面，请先生成'}
            onClick={() => void exportComicCover(comic)}
          >
            导出封面
          </Button>
          <Button
            generates
            loading={isDrawing}
            onClick={() => isCanvasReadonly() || drawCover({ projectId: currentProject()?.id ?? '', nodeId })}
          >
            {isDrawing ? '生成中…' : image ? '重新生成封面' : '生成封面'}
          </Button>
        </>
      }
    >
      <div className={styles.cover}>
        <div className={styles.preview}>
          {shown ? (
            <img className="cx-cover" src={shown} alt="封面" />
          ) : isDrawing ? (
            (note ?? '生成中…')
          ) : (
            '暂无封面'
          )}
        </div>
        <div className={styles.facts}>
          <p>3:4 竖版 · 跟随项目画风</p>
          <label htmlFor={promptId}>自动拼接的封面提示词</label>
          <TextArea id={promptId} readOnly rows={9} value={fullPrompt} onChange={() => {}} />
          <p>
            画风：{styleName} · 模型：{modelId}
          </p>
          {error && !isDrawing && (
            <p role="alert" className={styles.error}>
              <TriangleAlert size={14} aria-hidden />
              {error}
            </p>
          )}
        </div>
      </div>
      {isLookingBack && (
        <Versions
          of="封面"
          versions={history}
          held={isDrawing ? '封面正在生成' : undefined}
          onRestore={version => restoreCover(nodeId, version)}
          onClose={() => setLookingBack(false)}
        />
      )}
    </Modal>
  );
}

import { useRef, useState } from 'react';
import { MediaPreviewModal } from '@/canvas/view/flow/preview/MediaPreviewModal';
import { Modal } from '@/kit/overlays/Modal';
import { mayOrderAgain } from '@/models/errors/waysOut';
import { formOfBatch } from '../portraits/requests';
import { PortraitPrice } from '../prices/PortraitPrice';
import type { PortraitBatch, StartOutcome } from '../records';
import { PortraitResults } from '../results/PortraitResults';
import { SavePortraitDialog } from '../results/SavePortraitDialog';
import type { PortraitStudio } from '../usePortraitStudio';
import { PortraitVocabularyDialog } from '../vocabulary/PortraitVocabularyDialog';
import { extendDescription } from '../vocabulary/tags';
import styles from './dialog.module.css';
import { PortraitComposer } from './PortraitComposer';
import { PortraitPicker } from './PortraitPicker';
import { primaryModeOf, usePortraitForm } from './usePortraitForm';

export type PortraitStudioDialogProps = PortraitStudio['studioProps'];

/** The dialog over the studio, one at a time. */
type Overlay =
  | { kind: 'vocabulary' }
  | { kind: 'picker'; mode: 'library' | 'canvas' | 'images' }
  | { kind: 'save'; batch: PortraitBatch; index: number }
  | { kind: 'preview'; url: string };

const doubleClickMs = 1000;

/** Draws portraits from words and a picture, and shows what was drawn. */
export function PortraitStudioDialog(props: PortraitStudioDialogProps) {
  const { models, sessionBatchIds, getCanvasImages, onGenerate, onRegenerate, onUseImage, onClose } = props;
  const studio = usePortraitForm(props.initialForm);
  const [view, setView] = useState(props.initialView);
  const [overlay, setOverlay] = useState<Overlay>();
  const startedAt = useRef(0);
  const { form, change, setError } = studio;
  const closeOverlay = () => setOverlay(undefined);
  const preview = (url: string) => setOverlay({ kind: 'preview', url });

  /** Each start is paid for: the second click of a double click is none. */
  function start(run: () => StartOutcome) {
    const now = Date.now();
    if (now - startedAt.current < doubleClickMs) return;
    startedAt.current = now;
    const outcome = run();
    setError(outcome.ok ? '' : outcome.message);
    if (!outcome.ok) return;
    studio.sent();
    setView('session');
  }

  function runPrimary() {
    if (primaryModeOf(form) === 'generate') start(() => onGenerate(form));
    else if (form.refUrl) onUseImage({ url: form.refUrl, studioImageId: studio.refImageId });
  }

  return (
    <Modal
      open
      sub
      keepsTexts
      initialFocus="textarea"
      title="图片/文生数字人"
      width={1160}
      height={780}
      classNames={{ body: styles.body }}
      onClose={onClose}
    >
      <PortraitComposer
        studio={studio}
        models={models}
        hasCanvas={Boolean(getCanvasImages)}
        price={<PortraitPrice models={models} params={form.params} hasReference={Boolean(form.refUrl)} />}
        onOpenVocabulary={() => setOverlay({ kind: 'vocabulary' })}
        onPick={mode => setOverlay({ kind: 'picker', mode })}
        onPreview={preview}
        onPrimary={runPrimary}
      />
      <PortraitResults
        view={view}
        models={models}
        sessionBatchIds={sessionBatchIds}
        onViewChange={setView}
        actions={{
          onEdit(batch) {
            const { description, params, refUrl, restyle } = formOfBatch(batch);
            change({ description, params, refUrl, restyle });
          },
          async onRegenerate(batch) {
            const failures = batch.images.map(({ error }) => error).join('\n');
            if (await mayOrderAgain(failures)) start(() => onRegenerate(batch));
          },
          onRemove: props.onRemoveBatch,
          onPreview: preview,
          onInsert: props.onInsert,
          onDownload: props.onDownload,
          onSave: (batch, index) => setOverlay({ kind: 'save', batch, index }),
          onUse: props.onUsePortrait,
        }}
      />
      {overlay?.kind === 'vocabulary' && (
        <PortraitVocabularyDialog
          onApply={text => change({ description: extendDescription(form.description, text) })}
          onClose={closeOverlay}
        />
      )}
      {overlay?.kind === 'picker' && (
        <PortraitPicker
          mode={overlay.mode}
          getCanvasImages={getCanvasImages}
          onPick={studio.pickReference}
          onRemoveImage={props.onRemoveImage}
          onFailure={setError}
          onClose={closeOverlay}
        />
      )}
      {overlay?.kind === 'save' && (
        <SavePortraitDialog
          url={overlay.batch.images[overlay.index]?.url ?? ''}
          onSave={name => props.onSavePortrait(overlay.batch, overlay.index, name)}
          onClose={closeOverlay}
        />
      )}
      {overlay?.kind === 'preview' && (
        <MediaPreviewModal label="大图预览" url={overlay.url} isVideo={false} onClose={closeOverlay} />
      )}
    </Modal>
  );
}

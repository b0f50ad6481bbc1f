/*
 * Lets the user pick a project's cover from its own pictures or from a file. Opening the dialog
 * loads the project and derives the candidates from its nodes. Both sources end in pick, which
 * shrinks the picture to a thumbnail and passes it to onPicked; storing the cover and closing the
 * dialog are left to the owner.
 */
import { ImagePlus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { FileButton } from '@/kit/controls/FileButton';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { toast } from '@/kit/dialogs/toast';
import { EmptyState } from '@/kit/status/EmptyState';
import { LazyImage } from '@/kit/status/LazyImage';
import { Spinner } from '@/kit/status/Loading';
import { projectManager } from '@/projects/services';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { smallPictureSide } from '@/storage/media/smallPictures';
import { useSyncedMediaSource } from '@/storage/media/sync/useSyncedMediaSource';
import { thumbnailManager } from '@/storage/services';
import { type CoverCandidate, coverCandidates } from './coverCandidates';
import styles from './coverPicker.module.css';

interface CoverPickerProps {
  open: boolean;
  projectId: string;
  onClose: () => void;
  onPicked: (cover: string) => void;
}

/**
 * One value holds either the list or the state that stands in for it, so loading, failed and
 * loaded can't overlap.
 */
type Candidates = readonly CoverCandidate[] | 'loading' | 'error';

function useCoverCandidates(open: boolean, projectId: string): Candidates {
  const [candidates, setCandidates] = useState<Candidates>('loading');
  useEffect(() => {
    if (!open) return;
    // Lowered by the cleanup, so a project that loads late can't fill the dialog after it was
    // closed or given another project.
    let isCurrent = true;
    setCandidates('loading');
    // The project is only read here, so it is loaded as not writable. A load that finds no project
    // ends in the same error state as one that rejects.
    projectManager.loadProject(projectId, { writable: false }).then(
      project => isCurrent && setCandidates(project ? coverCandidates(project.nodes) : 'error'),
      () => isCurrent && setCandidates('error'),
    );
    return () => {
      isCurrent = false;
    };
  }, [open, projectId]);
  return candidates;
}

/** Lets the user choose the picture that the home shows for a project. */
export function CoverPicker({ open, projectId, onClose, onPicked }: CoverPickerProps) {
  const candidates = useCoverCandidates(open, projectId);
  const [isBusy, setBusy] = useState(false);

  // Takes a function, not a blob, so that reading the picture happens inside the try: a picture
  // that can't be read gives the same toast as one that can't be shrunk. In both cases onPicked
  // isn't called, and the buttons are freed again in the finally block.
  const pick = async (read: () => Blob | Promise<Blob>) => {
    setBusy(true);
    try {
      onPicked(await thumbnailManager.generateThumbnail(await read(), smallPictureSide));
    } catch {
      toast.error('设置封面失败，换一张试试');
    } finally {
      setBusy(false);
    }
  };
  // Used in two places: in the footer when there are pictures to choose from, and as the main
  // action when the project has none.
  const fromFile = (label: string) => (
    <FileButton accept="image/*" disabled={isBusy} onChoose={file => pick(() => file)}>
      {label}
    </FileButton>
  );
  // False while loading and after an error too, so the footer's file button appears only with a
  // filled list.
  const hasPictures = Array.isArray(candidates) && candidates.length > 0;
  return (
    <GlobalModal
      open={open}
      onClose={onClose}
      title="设置项目封面"
      width={560}
      footer={hasPictures && fromFile('或从文件选择…')}
    >
      {candidates === 'loading' && (
        <p className={styles.loading}>
          <Spinner /> 加载项目图片…
        </p>
      )}
      {candidates === 'error' && <EmptyState title="加载失败，请重试" />}
      {Array.isArray(candidates) && !hasPictures && (
        <EmptyState icon={<ImagePlus />} title="此项目还没有生成图片" actions={fromFile('从文件选择图片')} />
      )}
      {Array.isArray(candidates) && hasPictures && (
        <>
          <p className={styles.tip}>从项目里选一张图作为封面（挑好后会自动钉住，不再自动更换）</p>
          <div className={styles.pictures}>
            {candidates.map(({ nodeId, url }) => (
              <CandidateButton
                key={nodeId}
                url={url}
                disabled={isBusy}
                onClick={() => pick(() => readAddressBlob(url, 'image/png'))}
              />
            ))}
          </div>
        </>
      )}
    </GlobalModal>
  );
}

/**
 * A component of its own because the hook for the media source must run once for each picture,
 * which a loop in the parent couldn't do within the rules of hooks.
 */
function CandidateButton({ url, ...button }: { url: string; disabled: boolean; onClick: () => void }) {
  // The picture appears only when its source is ready; until then the button is empty, yet it can
  // be clicked, since pick reads from the url itself.
  const { src, state } = useSyncedMediaSource(url);
  return (
    <button type="button" title="设为封面" {...button}>
      {state === 'ready' && <LazyImage src={src} alt="设为封面" draggable={false} />}
    </button>
  );
}

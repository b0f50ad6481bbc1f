import { Send, Trash2, ZoomIn } from 'lucide-react';
import { useState } from 'react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { IconButton } from '@/kit/controls/IconButton';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import type { DirectorCapture } from '../../records';
import { director, useDirectorStore } from '../../store/director';
import { CaptureViewer } from './CaptureViewer';
import styles from './captures.module.css';
import { captureFile, sendCapturesToCanvas } from './sendCaptures';

/**
 * Removes a capture from its camera. The object itself is compared, since after a restore from the recycle bin two
 * cameras may have captures with the same id.
 */
function removeCapture(capture: DirectorCapture) {
  const { cameras } = useDirectorStore.getState().project;
  const camera = cameras.find(({ captures }) => captures.includes(capture));
  if (camera)
    director.updateCameraCaptures(
      camera.id,
      camera.captures.filter(other => other !== capture),
    );
}

function CaptureCard({ capture, onView }: { capture: DirectorCapture; onView(): void }) {
  const { name, dataUrl } = capture;
  const picture = useSmallPicture(dataUrl);
  return (
    <li>
      <button type="button" className={styles.picture} aria-label={`${name} 查看大图`} onClick={onView}>
        <GatedImage src={picture} alt={`${name} 缩略图`} />
      </button>
      <fieldset aria-label={`${name} 缩略图操作`} className={styles.actions}>
        <IconButton size="sm" label={`删除截图 ${name}`} onClick={() => removeCapture(capture)}>
          <Trash2 size={13} />
        </IconButton>
        <IconButton
          size="sm"
          label={`发送到画布 ${name}`}
          onClick={() => sendCapturesToCanvas([captureFile(capture)], '已插入画布')}
        >
          <Send size={13} />
        </IconButton>
        <IconButton size="sm" label={`查看截图 ${name}`} onClick={onView}>
          <ZoomIn size={13} />
        </IconButton>
      </fieldset>
      <span title={name}>{name}</span>
    </li>
  );
}

/** The pictures that a camera has taken. */
export function CaptureGrid({ captures }: { captures: readonly DirectorCapture[] }) {
  const [viewedId, setViewedId] = useState<string>();
  const viewed = captures.find(({ id }) => id === viewedId);
  return (
    <>
      <ul aria-label="相机截图列表" className={styles.grid}>
        {captures.map(capture => (
          <CaptureCard key={capture.id} capture={capture} onView={() => setViewedId(capture.id)} />
        ))}
      </ul>
      {viewed && <CaptureViewer key={viewed.id} capture={viewed} onClose={() => setViewedId(undefined)} />}
    </>
  );
}

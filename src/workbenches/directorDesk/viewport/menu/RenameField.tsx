import { useRef, useState } from 'react';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Popover } from '@/kit/overlays/Popover';
import { director, useDirectorStore } from '../../store/director';

/** Renames an object. A camera and its body share one name. */
function renameObject(objectId: string, text: string): void {
  const object = useDirectorStore.getState().project.objects.find(({ id }) => id === objectId);
  const name = text.trim();
  if (!object || !name || name === object.name) return;
  director.beginUndoBatch();
  director.updateObjectName(objectId, name);
  if (object.linkedCameraId) director.updateCamera(object.linkedCameraId, { name });
  director.endUndoBatch();
}

interface RenameFieldProps {
  x: number;
  y: number;
  objectId: string;
  onClose(): void;
}

/** A field for an object's name, at the place of its menu. Leaving the field keeps the name; Escape drops it. */
export function RenameField({ x, y, objectId, onClose }: RenameFieldProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const [text, setText] = useState(
    () => useDirectorStore.getState().project.objects.find(({ id }) => id === objectId)?.name ?? '',
  );
  // Closing the field also triggers its blur event, which must not rename again.
  const isDone = useRef(false);
  function finish(isKept: boolean) {
    if (isDone.current) return;
    isDone.current = true;
    if (isKept) renameObject(objectId, text);
    onClose();
  }
  return (
    <span ref={setAnchor} style={{ position: 'fixed', left: x, top: y }}>
      <Popover open anchorEl={anchor} persistent gap={2} onClose={() => finish(false)}>
        <TextField
          aria-label="重命名"
          autoFocus
          value={text}
          onChange={setText}
          onFocus={({ target }) => target.select()}
          onBlur={() => finish(true)}
          onKeyDown={event => {
            if (event.key !== 'Enter' || isComposingKey(event)) return;
            event.preventDefault();
            finish(true);
          }}
        />
      </Popover>
    </span>
  );
}

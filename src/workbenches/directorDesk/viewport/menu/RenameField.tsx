/*
 * Opens a popover with a name field at a fixed point of the window, and sends the new name to the
 * director store.
 */
import { useState } from 'react';
import { RenameField as Field } from '@/kit/controls/RenameField';
import { Popover } from '@/kit/overlays/Popover';
import { director, useDirectorStore } from '../../store/director';

interface RenameFieldProps {
  x: number;
  y: number;
  objectId: string;
  onClose(): void;
}

/** A field for an object's name, at the place of its menu. */
export function RenameField({ x, y, objectId, onClose }: RenameFieldProps) {
  // Kept as state, not as a ref, so that the popover renders again once its anchor exists.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  // The object may be deleted while the field is open. Then nothing is found and the field
  // disappears.
  const object = useDirectorStore(({ project }) => project.objects.find(({ id }) => id === objectId));
  return (
    <span ref={setAnchor} style={{ position: 'fixed', left: x, top: y }}>
      <Popover open anchorEl={anchor} persistent gap={2} onClose={onClose}>
        {object && (
          <Field
            aria-label="重命名"
            name={object.name}
            onRename={name => director.renameObject(object, name)}
            onClose={onClose}
          />
        )}
      </Popover>
    </span>
  );
}

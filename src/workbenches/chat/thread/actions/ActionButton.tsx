import { IconButton, type IconButtonProps } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';

/** A small button under a message; a tooltip says what it does. */
export const ActionButton = (props: IconButtonProps) => (
  <Tooltip content={props.label} placement="bottom">
    <IconButton size="sm" {...props} />
  </Tooltip>
);

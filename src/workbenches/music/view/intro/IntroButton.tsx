import { CircleHelp } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { IntroDialog } from './IntroDialog';
import { isIntroSeen, markIntroSeen } from './introSeen';

interface IntroButtonProps {
  open: boolean;
  /** Whether another dialog is open, for which the introduction waits. */
  blocked: boolean;
  onOpen(): void;
  onClose(): void;
}

/** Opens the introduction, and does so by itself until the user has seen it. */
export function IntroButton({ open, blocked, onOpen, onClose }: IntroButtonProps) {
  const wasChecked = useRef(false);
  useEffect(() => {
    if (blocked || wasChecked.current) return;
    wasChecked.current = true;
    if (!isIntroSeen()) onOpen();
  }, [blocked, onOpen]);
  return (
    <>
      <Tooltip content="功能介绍" placement="bottom">
        <IconButton label="功能介绍" onClick={onOpen}>
          <CircleHelp />
        </IconButton>
      </Tooltip>
      <IntroDialog
        open={open}
        onClose={() => {
          markIntroSeen();
          onClose();
        }}
      />
    </>
  );
}

/*
 * Offers the tutorials entry when there are any, with a badge while some are unwatched. The dialog
 * stands outside that condition, so it stays mounted while closed and doesn't vanish if
 * `hasTutorials` turns false while it is open.
 */
import { GraduationCap } from 'lucide-react';
import { useState } from 'react';
import { TutorialDialog } from '@/account/tutorials/TutorialDialog';
import { useTutorialAvailability } from '@/account/tutorials/useTutorialAvailability';
import { Badge } from '@/kit/status/Badge';
import { BarEntry } from './BarEntry';

export function TutorialsEntry() {
  const { tutorials, hasTutorials, hasUnwatched } = useTutorialAvailability();
  const [open, setOpen] = useState(false);
  return (
    <>
      {hasTutorials && (
        <BarEntry iconLeft={<GraduationCap />} title="使用教程" onClick={() => setOpen(true)}>
          使用教程
          {hasUnwatched && <Badge />}
        </BarEntry>
      )}
      <TutorialDialog title="使用教程" entries={tutorials} open={open} onClose={() => setOpen(false)} />
    </>
  );
}

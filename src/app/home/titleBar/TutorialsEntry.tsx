import { GraduationCap } from 'lucide-react';
import { useState } from 'react';
import { TutorialDialog } from '@/account/tutorials/TutorialDialog';
import { useTutorialAvailability } from '@/account/tutorials/useTutorialAvailability';
import { Button } from '@/kit/controls/Button';
import { Badge } from '@/kit/status/Badge';

export function TutorialsEntry() {
  const { tutorials, hasTutorials, hasUnwatched } = useTutorialAvailability();
  const [open, setOpen] = useState(false);
  return (
    <>
      {hasTutorials && (
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<GraduationCap />}
          title="使用教程"
          onClick={() => setOpen(true)}
        >
          使用教程
          {hasUnwatched && <Badge />}
        </Button>
      )}
      <TutorialDialog title="使用教程" entries={tutorials} open={open} onClose={() => setOpen(false)} />
    </>
  );
}

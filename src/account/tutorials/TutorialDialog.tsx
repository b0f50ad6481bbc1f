import { GraduationCap } from 'lucide-react';
import { Suspense, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { latePart } from '@/kit/late/latePart';
import { Modal, type ModalProps } from '@/kit/overlays/Modal';
import type { TutorialEntry } from './tutorials';
import { useFeatureTutorials } from './useFeatureTutorials';

/** With the Markdown renderer, which the studio's start must not wait for. */
const FeatureTutorialList = latePart(async () => (await import('./FeatureTutorialList')).FeatureTutorialList);

interface TutorialDialogProps extends Pick<ModalProps, 'open' | 'onClose' | 'title' | 'zIndex'> {
  entries: readonly TutorialEntry[];
}

export function TutorialDialog({ entries, ...modal }: TutorialDialogProps) {
  return (
    <Modal {...modal} width={720} scrimClosable>
      <Suspense>
        <FeatureTutorialList entries={entries} />
      </Suspense>
    </Modal>
  );
}

/** Shows only for a feature that has tutorials. */
export function TutorialButton({
  featureKey,
  ...dialog
}: { featureKey: string } & Pick<ModalProps, 'title' | 'zIndex'>) {
  const entries = useFeatureTutorials(featureKey);
  const [isOpen, setOpen] = useState(false);
  if (entries.length === 0) return null;
  return (
    <>
      <Button variant="ghost" size="sm" iconLeft={<GraduationCap />} onClick={() => setOpen(true)}>
        教程
      </Button>
      <TutorialDialog {...dialog} entries={entries} open={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

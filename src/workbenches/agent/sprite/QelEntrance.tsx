import { Suspense } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { latePart } from '@/kit/late/latePart';
import { useHeard } from '@/kit/useHeard';
import { useFeature } from '@/platform/features/FeatureConfigProvider';
import '../events';

const QelSprite = latePart(async () => (await import('./QelSprite')).QelSprite);

/** Shows the fox where there is an agent to open. */
export function QelEntrance({ tabOffset }: { tabOffset: number | null }) {
  const isOffered = useFeature('qel.enabled');
  const hasWorkspace = useHeard('orvex_open_qel_workspace');
  if (!isOffered || !hasWorkspace) return null;
  return (
    <Suspense>
      <QelSprite
        tabOffset={tabOffset}
        onOpen={reason => sendWindowEvent('orvex_open_qel_workspace', { reason })}
      />
    </Suspense>
  );
}

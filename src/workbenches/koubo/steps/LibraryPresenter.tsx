import { UserRound } from 'lucide-react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { MediaTile } from '@/library/pane/MediaTile';
import { applyAvatarToKoubo } from '../model/applyAvatar';
import { kouboChosenRoute } from '../model/predicates';
import type { KouboState } from '../records';
import { patchKoubo, useKoubo, useKouboNode } from '../workbench/kouboState';
import { presenterLibraryStore } from './presenterLibraryStore';
import styles from './steps.module.css';

/** Whether the digital human that was picked still gives the picture: the user may have put his own there since. */
export function avatarRefDrivesMaterials(state: KouboState): boolean {
  const { avatarRef, materials } = state;
  if (!avatarRef || avatarRef.isLeft) return false;
  const isCover = avatarRef.coverUrl !== '' && materials.portraitImage === avatarRef.coverUrl;
  return kouboChosenRoute(state) === 'lipsync' ? !isCover && Boolean(materials.sourceVideo) : isCover;
}

/** Lets the user pick a digital human, who brings his voice and his film along. */
export function KouboAvatarLibraryButton({
  selectedId,
  label = '从数字人库选',
  disabled = false,
}: {
  selectedId?: string;
  label?: string;
  disabled?: boolean;
}) {
  const nodeId = useKouboNode();
  const { isMissing } = presenterLibraryStore();
  return (
    <Button
      variant="secondary"
      iconLeft={<UserRound />}
      disabled={disabled || isMissing}
      title={isMissing ? '本机存储不可用，数字人库暂时打不开' : undefined}
      onClick={() =>
        sendWindowEvent('orvex_open_avatar_library', {
          selectedId,
          onPick: avatar =>
            patchKoubo(nodeId, state =>
              applyAvatarToKoubo(state, { ...avatar, sourceKind: avatar.sourceKind ?? 'image' }),
            ),
        })
      }
    >
      {label}
    </Button>
  );
}

/** Who was picked, in place of the user's own material. */
export function KouboSelectedAvatarCard({ disabled, onUseOwn }: { disabled: boolean; onUseOwn(): void }) {
  const avatarRef = useKoubo(state => state.avatarRef);
  if (!avatarRef) return null;
  const { avatarId, name, coverUrl } = avatarRef;
  return (
    <div className={`cx-row cx-apart cx-frame ${styles.presenter}`}>
      <span>{coverUrl ? <MediaTile isPublic type="image" url={coverUrl} /> : <UserRound aria-hidden />}</span>
      <div>
        <small>已选数字人</small>
        <strong>{name}</strong>
        <div className={styles.row}>
          <KouboAvatarLibraryButton label="更换" selectedId={avatarId} disabled={disabled} />
          <Button variant="ghost" disabled={disabled} onClick={onUseOwn}>
            改用自己的素材
          </Button>
        </div>
      </div>
    </div>
  );
}

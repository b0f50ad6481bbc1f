/*
 * Connects the title bar to the open project: its name, save status, id, consents and originality.
 * The bar and the originality dialog share the same two consent hooks, so a request from either
 * opens the same consent dialog. Those dialogs are therefore rendered here, beside the bar, and
 * not inside the originality dialog.
 */
import { Suspense, useState } from 'react';
import { useAuthState } from '@/account/authState';
import { AssetAuthorizationModal } from '@/account/sharing/AssetAuthorizationModal';
import { useAssetAuthorization, useProjectIdCopy } from '@/account/sharing/consents';
import { ShareAuthorizationModal } from '@/account/sharing/ShareAuthorizationModal';
import { useOpenDocument } from '@/canvas/model/hooks';
import { formatOriginalityPct, ledgerPctBp } from '@/canvas/model/originality/ledger';
import { LateDialogFailure } from '@/kit/late/LateFailure';
import { latePart } from '@/kit/late/latePart';
import { useOpenProject } from '@/projects/open/openProject';
import { projectActions, saveCurrentProject } from '@/projects/services';
import type { ProjectListEntry } from '@/storage/projects/records';
import { TitleBar } from '../titleBar/TitleBar';

/**
 * The dynamic import keeps the dialog's code out of this module. The Suspense around it has no
 * fallback, so nothing shows while it loads.
 */
const OriginalityModal = latePart(
  async () => (await import('../originality/OriginalityModal')).OriginalityModal,
  LateDialogFailure,
);

/** The open project's name, how its saving goes, and what the user has allowed others to read of it. */
export function ProjectTitleBar({ project: { id, name, systemId } }: { project: ProjectListEntry }) {
  // Selects the one field, so that other changes in the open project's store don't render the bar
  // again.
  const saveStatus = useOpenProject(state => state.saveStatus);
  const share = useProjectIdCopy(systemId);
  const assets = useAssetAuthorization(
    systemId,
    useAuthState(state => state.isAuthenticated),
  );
  // Undefined means that there is no figure, and the bar then gets no text. The check below
  // compares with undefined and not for truth, because a figure of 0 must still be shown.
  const originality = ledgerPctBp(useOpenDocument('originality'));
  const [isOriginalityOpen, setOriginalityOpen] = useState(false);
  return (
    <>
      <TitleBar
        projectName={name}
        onRenameProject={newName => projectActions.handleRenameProject(id, newName)}
        saveStatus={saveStatus === 'idle' ? undefined : saveStatus}
        onSaveBadgeClick={() => void saveCurrentProject()}
        systemId={systemId}
        onCopySystemId={share.requestCopy}
        assetsAuth={assets}
        onOpenOriginality={() => setOriginalityOpen(true)}
        originalityPctText={originality === undefined ? undefined : formatOriginalityPct(originality)}
      />
      {isOriginalityOpen && (
        <Suspense>
          <OriginalityModal
            projectName={name}
            systemId={systemId}
            assetsAuth={assets}
            onCopySystemId={share.requestCopy}
            onClose={() => setOriginalityOpen(false)}
          />
        </Suspense>
      )}
      {share.shareModalOpen && (
        <ShareAuthorizationModal
          systemId={systemId}
          onAuthorized={share.onAuthorized}
          onCancel={share.onCancelShare}
        />
      )}
      {assets.modalOpen && (
        <AssetAuthorizationModal
          systemId={systemId}
          onAuthorized={assets.onAuthorized}
          onCancel={assets.onCancel}
        />
      )}
    </>
  );
}

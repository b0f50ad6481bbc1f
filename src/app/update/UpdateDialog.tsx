import { useEffect } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { useOpenProject } from '@/projects/open/openProject';
import { installAndRestart, useDownload } from './download';
import {
  allowsInApp,
  allowsManual,
  Changelog,
  DownloadProgress,
  InAppButton,
  LinkButton,
  VersionLine,
} from './pieces';
import { keepChecking, useUpdateDialog } from './startCheck';
import { UpdateFailureAdvice } from './UpdateFailureAdvice';
import { UpdatePill } from './UpdatePill';
import styles from './update.module.css';

const setOpen = (isOpen: boolean) => useUpdateDialog.setState({ isOpen });

/** Shows the update that the check at the start has found. Once it is closed, a pill on the home follows the download. */
export function UpdateDialog() {
  const { isOpen, info, failure, error } = useUpdateDialog();
  const { phase, percent } = useDownload();
  const isAtHome = useOpenProject(state => !state.project);
  useEffect(keepChecking, []);

  const offer = info?.hasUpdate ? info : undefined;
  const canManualDownload = info !== undefined && allowsManual(info);
  // Whom the studio can't update it must let go on.
  const mustUpdate = offer?.mandatory && allowsInApp(offer) && phase !== 'error' && !failure;
  const isReady = phase === 'downloaded';
  // Without an offer from the start, the download was begun in the settings.
  const showDownload = () =>
    offer ? setOpen(true) : sendWindowEvent('orvex_open_settings', { tab: 'update' });
  const footer = (
    <>
      {!mustUpdate && (
        <Button variant="ghost" onClick={() => setOpen(false)}>
          {offer ? '稍后提醒' : '知道了'}
        </Button>
      )}
      {canManualDownload && <LinkButton url={info.downloadUrl} />}
      {offer && allowsInApp(offer) && (
        <InAppButton installLabel={failure?.attempts ? '再试一次' : undefined} />
      )}
    </>
  );
  return (
    <>
      <Modal
        open={isOpen}
        onClose={() => mustUpdate || setOpen(false)}
        classNames={{ close: mustUpdate ? styles.hidden : undefined }}
        title={offer && !failure ? '发现新版本' : '更新 Tavrel'}
        width={520}
        footer={footer}
      >
        <div className={`cx-stack cx-apart ${styles.stack}`}>
          {error && <Banner variant="err">{error}</Banner>}
          {failure && <UpdateFailureAdvice {...failure} canManualDownload={canManualDownload} />}
          {offer && (
            <>
              <VersionLine label="当前版本" version={offer.currentVersion} />
              <VersionLine label="最新版本" version={offer.version} />
              {offer.mandatory && <Banner variant="warn">此更新为强制更新</Banner>}
              <Changelog text={offer.changelog} />
              <DownloadProgress />
            </>
          )}
        </div>
      </Modal>
      {isAtHome && !isOpen && (isReady || phase === 'downloading') && (
        <UpdatePill
          isReady={isReady}
          percent={percent}
          onClick={isReady ? installAndRestart : showDownload}
        />
      )}
    </>
  );
}

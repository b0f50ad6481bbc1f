import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { useDownload } from '../../update/download';
import {
  allowsInApp,
  allowsManual,
  Changelog,
  DownloadProgress,
  InAppButton,
  LinkButton,
  VersionLine,
} from '../../update/pieces';
import updateStyles from '../../update/update.module.css';
import { Note, Section } from '../pieces';
import styles from '../settings.module.css';
import { useUpdateCheck } from './useUpdateCheck';

export function UpdatePage() {
  const check = useUpdateCheck();
  const { currentAppVersion, latestVersion, isCheckingUpdate, updateInfo } = check;
  const phase = useDownload(download => download.phase);
  const isUpToDate = updateInfo?.hasUpdate === false;
  const forget = () => check.setUpdateInfo(null);
  const checkAgain = (
    <Button variant="ghost" size="sm" onClick={forget}>
      重新检查
    </Button>
  );
  return (
    <>
      <Section title="检查更新">
        <VersionLine label="当前版本" version={currentAppVersion} />
        {!updateInfo && (
          <Button loading={isCheckingUpdate} onClick={check.handleCheckUpdate}>
            {isCheckingUpdate ? '正在检查...' : '检查更新'}
          </Button>
        )}
        {isUpToDate && (
          <Banner variant="ok" action={checkAgain}>
            已是最新版本（当前 v{updateInfo.currentVersion}）
          </Banner>
        )}
        {latestVersion && (
          <Note>
            最新发布版本 v{latestVersion}
            {isUpToDate && latestVersion !== currentAppVersion && (
              <span className={styles.danger}> （灰度发布中，尚未推送到你的设备）</span>
            )}
          </Note>
        )}
        {updateInfo?.hasUpdate && (
          <>
            <VersionLine label="最新版本" version={updateInfo.version} />
            {updateInfo.mandatory && <Banner variant="warn">此更新为强制更新</Banner>}
            <Changelog text={updateInfo.changelog} />
            <DownloadProgress />
            <div className="cx-wrap">
              {allowsInApp(updateInfo) && <InAppButton onDownload={check.handleDownloadUpdate} />}
              {allowsManual(updateInfo) && phase !== 'downloaded' && (
                <LinkButton url={updateInfo.downloadUrl} />
              )}
              {(phase === 'idle' || phase === 'error') && (
                <Button variant="ghost" onClick={forget}>
                  稍后提醒
                </Button>
              )}
            </div>
          </>
        )}
      </Section>
      <Banner variant="info" className={updateStyles.advice}>
        <b>更新说明</b>
        <ul>
          <li>自动更新需要桌面版</li>
          <li>下载完成后会提示您安装</li>
          <li>安装过程中程序将自动关闭并重启</li>
          <li>建议在更新前保存好当前工作</li>
        </ul>
      </Banner>
    </>
  );
}

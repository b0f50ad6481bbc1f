/*
 * Shows a warning banner when the app on macOS reports that it runs translated. The hook joins
 * three values: the app version, the answer of the platform host and the version stored at the
 * last dismissal. Closing the banner and following the download both store the current version, so
 * the banner returns once the version differs from the stored one.
 */
import { useState } from 'react';
import { accountSiteBaseUrl } from '@/account/site';
import { useLoader } from '@/account/useLoader';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { openWebLink } from '@/platform/openLink';
import { platformHost } from '@/platform/platformHost';
import { useAppVersion } from './titleBar/useAppVersion';

/**
 * The platform test comes first, so other systems never ask for the system info.
 */
const readIsTranslated = async () =>
  platformHost.shell.platform === 'darwin' && (await platformHost.shell.getSystemInfo()).translated;

function useTranslatedRunNotice() {
  const version = useAppVersion();
  const { data: isTranslated = false } = useLoader(readIsTranslated);
  const [dismissedVersion, setDismissedVersion] = useState(() =>
    readSetting(settingsKeys.translatedRunDismissed),
  );
  function dismiss() {
    writeSetting(settingsKeys.translatedRunDismissed, version);
    setDismissedVersion(version);
  }
  function openDownload() {
    void openWebLink(accountSiteBaseUrl());
    dismiss();
  }
  // While the version is still an empty string the banner stays hidden, since a dismissal then
  // would store no usable version.
  return { visible: isTranslated && version !== '' && version !== dismissedVersion, dismiss, openDownload };
}

/** Tells, once for each version, that an Intel build runs on Apple silicon. */
export function TranslatedRunNotice() {
  const { visible, dismiss, openDownload } = useTranslatedRunNotice();
  if (!visible) return null;
  const action = (
    <Button size="sm" variant="secondary" onClick={openDownload}>
      前往下载
    </Button>
  );
  return (
    <Banner variant="warn" action={action} onClose={dismiss}>
      当前运行的是 Intel 版，在 Apple 芯片上较慢。建议下载 Apple 芯片版。
    </Banner>
  );
}

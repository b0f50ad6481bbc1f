import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { zLayers } from '@/kit/zLayers';
import { buildOf, type WebBuild } from '@/platform/update/webBuild';
import { prepareForInstall } from './keepWork';
import { useLoadFailure } from './pageState';
import styles from './update.module.css';

async function reload() {
  if (await prepareForInstall()) location.reload();
}

export function WebUpdateBanner({ update }: { update: WebBuild | undefined }) {
  const hasFailed = useLoadFailure(state => state.hasFailed);
  const [dismissed, setDismissed] = useState<string>();
  if (!hasFailed && (!update || update.build === dismissed)) return null;

  function close() {
    useLoadFailure.setState({ hasFailed: false });
    setDismissed(update?.build);
  }
  const version = update?.version !== buildOf(document).version && update?.version;
  const action = (
    <Button variant="ghost" size="sm" onClick={reload}>
      刷新
    </Button>
  );
  return (
    <div className={`cx-panel ${styles.webBanner}`} style={{ zIndex: zLayers.DRAWER }}>
      <Banner variant={hasFailed ? 'warn' : 'info'} action={action} onClose={close}>
        {hasFailed ? (
          '部分功能加载失败，刷新后重试'
        ) : (
          <>
            网页已更新
            {version && (
              <>
                到 <span className={styles.version}>{version}</span>
              </>
            )}
            ，刷新后生效
          </>
        )}
      </Banner>
    </div>
  );
}

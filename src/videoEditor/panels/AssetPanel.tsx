import type { WorkbenchBridge } from '../bridge/bridgeClient';
import { AssetTabRail } from './AssetTabRail';
import styles from './assetPanel.module.css';
import { useAssetPanelStore } from './assetPanelStore';
import { assetTabs } from './assetTabs';

/** The left panel: a rail of tabs, and the panel of the chosen one. */
export function AssetPanel({ bridge }: { bridge?: WorkbenchBridge }) {
  const activeTab = useAssetPanelStore(state => state.activeTab);
  const Panel = assetTabs.find(({ key }) => key === activeTab)?.Panel;
  return (
    <div className={styles.panel}>
      <AssetTabRail />
      <div className={styles.content}>{Panel && <Panel bridge={bridge} />}</div>
    </div>
  );
}

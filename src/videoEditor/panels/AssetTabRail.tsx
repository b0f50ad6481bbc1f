import { bringIntoView } from '../ui/onMount';
import styles from './assetPanel.module.css';
import { useAssetPanelStore } from './assetPanelStore';
import { assetTabs } from './assetTabs';

/** Marks the edges beyond which more tabs lie. */
function watchEdges(column: HTMLElement): () => void {
  function mark() {
    const { scrollTop, scrollHeight, clientHeight } = column;
    column.toggleAttribute('data-more-above', scrollTop > 0);
    column.toggleAttribute('data-more-below', scrollTop < scrollHeight - clientHeight - 1);
  }
  const observer = new ResizeObserver(mark);
  observer.observe(column);
  column.addEventListener('scroll', mark);
  return () => {
    observer.disconnect();
    column.removeEventListener('scroll', mark);
  };
}

export function AssetTabRail() {
  const activeTab = useAssetPanelStore(state => state.activeTab);
  const setActiveTab = useAssetPanelStore(state => state.setActiveTab);
  return (
    <nav ref={watchEdges} aria-label="素材分类" className={styles.rail}>
      {assetTabs.map(({ key, label, icon: Icon }) => (
        <button
          key={key}
          ref={key === activeTab ? bringIntoView : undefined}
          type="button"
          aria-pressed={key === activeTab}
          className={styles.tab}
          onClick={() => setActiveTab(key)}
        >
          <Icon size={16} aria-hidden />
          {label}
        </button>
      ))}
    </nav>
  );
}

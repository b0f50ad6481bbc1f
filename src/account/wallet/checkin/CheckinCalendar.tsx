import type { CheckinDay } from './awards';
import styles from './checkin.module.css';

interface CheckinCalendarProps {
  cells: CheckinDay[];
  formatQuota(quota: number): string;
  celebrate: boolean;
}

export function CheckinCalendar({ cells, formatQuota, celebrate }: CheckinCalendarProps) {
  return (
    <section aria-label="本月签到" className={styles.calendar} data-celebrate={celebrate}>
      {[...'日一二三四五六'].map(weekday => (
        <span className="cx-fine" key={weekday}>
          {weekday}
        </span>
      ))}
      {cells.map(({ day, dateKey, checked, quota, bonus, isToday }, place) => (
        <div
          key={dateKey || place}
          data-checked={checked}
          data-bonus={bonus > 0}
          aria-current={isToday && 'date'}
        >
          {day}
          {checked && <small>+{formatQuota(quota)}</small>}
        </div>
      ))}
    </section>
  );
}

/*
 * Draws report records as a list, with filters above it and a button for further pages below. It
 * reads no records itself: the caller passes rows, loading state and errors, and changes of search
 * text or type go back through callbacks. The type filter offers the given types plus those
 * gathered from the rows seen so far, so a choice doesn't vanish when filtering narrows the rows.
 * Row actions arrive ready-made with the rows.
 */
import { Button } from 'antd';
import { type ReactNode, useState } from 'react';
import { ZRAvatar } from '../../../base/Components/Avatar/ZRAvatar';
import { Icon } from '../../../base/Components/Look/Icon';
import { Empty, Failed, Loading } from '../../../base/Components/Look/States';
import { Channel } from '../../../im/Channel';
import { ChannelTypePerson } from '../../../im/wire';
import type { HallApiClient } from '../../core/api/HallApiClient';
import { HallPortalMenu } from '../../core/views/HallPortalMenu';
import { HallSearchField } from '../../core/views/HallSearchField';
import { useChoiceMenu } from '../../core/views/useChoiceMenu';
import { ReportSubmissionImages } from './ReportSubmissionImages';
import type { ReportRecordRow, ReportRecordType } from './rows';
import '../panel/choices.css';
import './reportRecords.css';

interface ReportRecordListProps {
  records: ReportRecordRow[];
  types: ReportRecordType[];
  groupNo: string;
  repository: HallApiClient;
  /**
   * Decides whether the search field is drawn and whether the keyword counts as a filter.
   */
  canViewAll: boolean;
  loading: boolean;
  saving: boolean;
  error: string;
  hasMore: boolean;
  keyword: string;
  typeID: string;
  onKeywordChange: (keyword: string) => void;
  onTypeChange: (typeID: string) => void;
  /** Stand in the place of search and type filter. */
  legacyFilters?: ReactNode;
  onReload: () => void;
  onLoadMore: () => void;
}

/** Drawn anew for each group, since it remembers the types that it has seen. */
export function ReportRecordList(props: ReportRecordListProps) {
  const { records, types, canViewAll, loading, saving, error, keyword, typeID } = props;
  const entries = useSeenTypes(types, records);
  // Picks the wording for an empty list. A keyword counts only for those who can view everything,
  // since nobody else gets the search field, and one of mere spaces doesn't count.
  const isFiltered = !!typeID || (canViewAll && !!keyword.trim());
  return (
    <div className="zr-hall-records">
      <div className="zr-hall-records-filters">
        {props.legacyFilters ?? (
          <>
            {canViewAll && (
              <HallSearchField
                value={keyword}
                label="搜索主播"
                placeholder="搜索主播"
                disabled={saving}
                onChange={(text) => props.onKeywordChange(text.slice(0, 100))}
              />
            )}
            <TypeFilter types={entries} value={typeID} disabled={saving} onChange={props.onTypeChange} />
          </>
        )}
      </div>
      {error && (
        <div className="zr-hall-records-failure">
          <Failed inline message={error} retryText="重新加载" disabled={loading} onRetry={props.onReload} />
        </div>
      )}
      <ul>
        {records.map((record) => (
          <RecordRow key={record.id} record={record} {...props} />
        ))}
      </ul>
      {!loading && !error && records.length === 0 && (
        <Empty text={isFiltered ? '没有匹配的报备记录' : '暂无报备记录'} />
      )}
      {loading && <Loading inline={records.length > 0} />}
      {props.hasMore && !loading && (
        <Button block color="default" variant="filled" disabled={saving} onClick={props.onLoadMore}>
          加载更多
        </Button>
      )}
    </div>
  );
}

interface RecordRowProps extends Pick<ReportRecordListProps, 'groupNo' | 'repository' | 'saving'> {
  record: ReportRecordRow;
}

/**
 * A record without uid is drawn without an avatar. While saving, the action buttons are disabled
 * so that no second write is started from a row.
 */
function RecordRow({ record, groupNo, repository, saving }: RecordRowProps) {
  const { uid, name, memberNames, memberUIDs, typeName, value = '', count, images } = record;
  // Type 收光 with value 520 and count 2 reads 收光520·2. The same text goes into the button labels,
  // which tells apart the buttons of rows with the same name.
  const summary = `${typeName}${value}·${count}`;
  return (
    <li>
      {uid && <ZRAvatar channel={new Channel(uid, ChannelTypePerson)} />}
      <div>
        <header>
          <strong title={memberNames.join('、')}>{name}</strong>
          {record.actions.map(({ label, onClick }) => (
            <Button
              key={label}
              size="small"
              aria-label={`${label}${name}的报备：${summary}`}
              danger={label === '撤销'}
              disabled={saving}
              onClick={onClick}
            >
              {label}
            </Button>
          ))}
        </header>
        <p title={summary}>{summary}</p>
        {images.length > 0 && (
          <ReportSubmissionImages groupNo={groupNo} images={images} repository={repository} />
        )}
        <footer>
          <span>
            {typeName} · {memberUIDs.length} 位成员
          </span>
          <small>
            {record.time}·{record.status}
          </small>
        </footer>
      </div>
    </li>
  );
}

/** The given types, and those that only records still carry, such as a deleted one. */
function useSeenTypes(types: ReportRecordType[], records: ReportRecordRow[]): ReportRecordType[] {
  // Grows with the rows and is never trimmed: after filtering by one type, the rows carry that
  // type alone, and the others would otherwise drop out of the menu.
  const [seen, setSeen] = useState<ReportRecordType[]>([]);
  const known = new Set(seen.map(({ id }) => id));
  // The Map leaves one entry per typeID; among several new rows of the same type, the last one
  // gives the name.
  const fresh = new Map(records.filter(({ typeID }) => !known.has(typeID)).map((one) => [one.typeID, one]));
  // Setting state while drawing makes React draw again at once. The size check ends this: on the
  // next pass the new ids are known and fresh is empty.
  if (fresh.size > 0) {
    setSeen([
      ...seen,
      ...[...fresh.values()].map(({ typeID, typeName }) => ({ id: typeID, name: typeName })),
    ]);
  }
  // The given types come first and win over seen ones with the same id, so a renamed type shows
  // its current name. Once it is no longer given, the name first seen on a row takes over.
  return [...types, ...seen.filter(({ id }) => !types.some((type) => type.id === id))];
}

interface TypeFilterProps {
  types: ReportRecordType[];
  value: string;
  disabled: boolean;
  onChange: (typeID: string) => void;
}

function TypeFilter({ types, value, disabled, onChange }: TypeFilterProps) {
  const { open, anchorRef, menuRef, toggle, close } = useChoiceMenu();
  const options = [{ id: '', name: '全部' }, ...types];
  // A value that no option carries, such as a type not yet seen, is labelled 全部 on the button.
  const chosen = options.find(({ id }) => id === value)?.name ?? '全部';
  return (
    <>
      <button
        ref={anchorRef}
        type="button"
        className="zr-hall-records-type"
        aria-label="报备类型"
        aria-haspopup="menu"
        aria-expanded={open}
        title={chosen}
        disabled={disabled}
        onClick={toggle}
      >
        <span>{chosen}</span>
        <Icon name="down" size={14} />
      </button>
      {open && (
        <HallPortalMenu
          anchorRef={anchorRef}
          menuRef={menuRef}
          className="zr-hall-report-menu"
          role="menu"
          ariaLabel="筛选报备类型"
          align="end"
          width={124}
          fitContent
        >
          {options.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              role="menuitemradio"
              aria-checked={id === value}
              onClick={() => {
                onChange(id);
                close();
                anchorRef.current?.focus();
              }}
            >
              {name}
            </button>
          ))}
        </HallPortalMenu>
      )}
    </>
  );
}

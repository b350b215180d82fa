/*
 * Draws the search for a person by number, with the outcome below it and the user's own number and
 * QR code at the foot. FriendAddVM holds the keyword, the outcome and the state of the reading.
 * Typing goes to setKeyword, while Enter, the button and both ways to retry go to searchUser. Each
 * kind of outcome has a condition of its own, and the view model sees to it that a result and the
 * unknown mark are never set together.
 */
import { Button } from 'antd';
import { Search } from '../../base/Components/Form/Search';
import { IconButton } from '../../base/Components/Look/IconButton';
import { Empty, Failed, Loading } from '../../base/Components/Look/States';
import { QRCodeMy } from '../../base/Components/MeInfo/QRCodeMy';
import { UserInfo } from '../../base/Components/UserInfo/UserInfo';
import { ZRViewQueueHeader } from '../../base/Components/ViewQueue/ZRViewQueueHeader';
import { Provider } from '../../base/Service/Provider';
import { ZRApp } from '../../base/Service/ZRApp';
import { FriendAddVM } from './FriendAddVM';
import './friendAdd.css';

interface FriendAddProps {
  /** Without it the page has no header. */
  onBack?: () => void;
}

/** Finds somebody to ask for friendship. */
export function FriendAdd({ onBack }: FriendAddProps) {
  return <Provider create={() => new FriendAddVM()} render={(vm) => <Page vm={vm} onBack={onBack} />} />;
}

function Page({ vm, onBack }: FriendAddProps & { vm: FriendAddVM }) {
  // The uid of the result is the key of UserInfo, so finding another person mounts a new one
  // rather than reusing the old one's state.
  const { keyword, result, isUnknown } = vm;
  const { loading, error } = vm.search;
  // Enter doesn't pass through the button's disabled state. That is harmless because searchUser
  // itself returns on a blank keyword or while a search is under way.
  const search = () => vm.searchUser();
  return (
    <div className="zr-friendadd">
      {onBack && <ZRViewQueueHeader title="添加好友" onBack={onBack} />}
      <div className="zr-friendadd-search">
        <Search
          autoFocus
          placeholder="搜索苍屿号或者手机号"
          onChange={(text) => vm.setKeyword(text)}
          onEnterPress={search}
        />
        {/* What was found has the page's filled button. */}
        <Button
          type={result ? 'default' : 'primary'}
          size="large"
          disabled={loading || !keyword.trim()}
          onClick={search}
        >
          搜索
        </Button>
      </div>
      <div className="zr-friendadd-result">
        {loading && <Loading text="正在搜索…" />}
        {error && <Failed message={error} retryText="重新搜索" onRetry={search} />}
        {isUnknown && (
          <Empty text="用户不存在！">
            <Button size="small" onClick={search}>
              重新搜索
            </Button>
          </Empty>
        )}
        {result && (
          <UserInfo key={result.uid} uid={result.uid} vercode={result.vercode} variant="search-result" />
        )}
      </div>
      <div className="zr-friendadd-foot">
        我的苍屿号：{ZRApp.loginInfo.shortNo}
        <IconButton
          icon="qr"
          iconSize={20}
          label="我的二维码"
          onClick={() => ZRApp.routeLeft.push(<QRCodeMy />)}
        />
      </div>
    </div>
  );
}

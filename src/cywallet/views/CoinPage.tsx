/*
 * Frames a page with a title, optional tabs, and the avatar and name of the user who is logged in.
 * The login data is read during rendering, and nothing here listens for changes to it.
 */
import type { ReactNode } from 'react';
import { ZRAvatar } from '../../base/Components/Avatar/ZRAvatar';
import { PageFrame } from '../../base/Components/Layout/PageFrame';
import { ZRApp } from '../../base/Service/ZRApp';
import { Channel } from '../../im/Channel';
import { ChannelTypePerson } from '../../im/wire';
import './coinPage.css';

interface CoinPageProps {
  title: string;
  /** Beside the title. */
  tabs?: ReactNode;
  children?: ReactNode;
}

/** A page that is about the user's coins: its head says whose they are. */
export function CoinPage({ title, tabs, children }: CoinPageProps) {
  // An empty id leaves out the avatar, for which no channel could be built.
  const { activeUID, name } = ZRApp.loginInfo;
  const head = (
    <>
      {tabs}
      <span className="zr-coin-page-owner">
        {activeUID && <ZRAvatar channel={new Channel(activeUID, ChannelTypePerson)} />}
        <span>{name}</span>
      </span>
    </>
  );
  return (
    <PageFrame title={title} head={head} bodyClass="zr-coin-page-body">
      {children}
    </PageFrame>
  );
}

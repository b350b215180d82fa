/*
 * Takes in commands and result messages about call rooms and turns them into actions on the two
 * shared sessions, one for calls between two people and one for groups. An invitation is checked,
 * refused as busy or made to ring; any other known command goes to the session whose room it
 * names. Result messages end up on the same path, as an "ended" command. Ended rooms are
 * remembered, so an invitation that arrives after its own cancellation stays silent. It also opens
 * the views of group calls and ties their closing to the state of the group session.
 */
import { toast } from '../base/Components/Look/toast';
import { showWindow } from '../base/Service/shellBridge';
import { ZRApp } from '../base/Service/ZRApp';
import { noteFocus } from '../base/Utils/noteFocus';
import { im } from '../im';
import { Channel } from '../im/Channel';
import { ChannelTypeGroup, ChannelTypePerson } from '../im/wire';
import { calledRooms } from './calledRooms';
import { ANSWERED_ELSEWHERE_TEXT, CALL_BUSY_TEXT, CallLimit, RTCCallType } from './constants';
import type { EndedRooms } from './endedRooms';
import type { RTCCallResultContent } from './messages';
import { P2PCallSession, P2PCallStatus } from './p2p/session';
import { RTCApiClient } from './RTCApiClient';
import { RTCRoomSession, RTCRoomStatus } from './room/session';
import { closeCallModalWhen, isCallBusy, showCallError, showP2PCallModal } from './startCall';
import { ConferenceCallView } from './views/ConferenceCallView';
import { ConferenceInviteView } from './views/ConferenceInviteView';
import { ConferenceMemberSelector } from './views/ConferenceMemberSelector';
import { showCallModal } from './views/callModal';
import { RoomCommand, type RoomNews, type RTCRoomRecord } from './wire';

export { showCallError, startP2PCall } from './startCall';

/** What commands about rooms carry. */
export type RoomParam = Partial<RTCRoomRecord> & Pick<RoomNews, 'participant' | 'result_text'>;

const ignore = () => {};

/** Decides what an invitation does, and brings all that the service tells of rooms to the call that it is about. */
export class RoomSignalling {
  private readonly api = RTCApiClient.shared();
  private readonly p2p = P2PCallSession.shared();
  private readonly group = RTCRoomSession.shared();
  /**
   * Room whose invitation is waiting for the configuration, or empty. Neither session is busy
   * during that wait, so this alone keeps a second invitation from getting in.
   */
  private pendingInvitation = '';
  private inviteTimer?: ReturnType<typeof setTimeout>;

  constructor(private readonly endedRooms: EndedRooms) {}

  async handleCommand(cmd: string, param: RoomParam): Promise<void> {
    const { room_id: roomID, participant = '' } = param;
    // Commands that are not known have to stop here. Further down, whatever is not explicitly
    // something else ends the call.
    const isKnown = Object.values<string>(RoomCommand).includes(cmd);
    if (!isKnown || typeof roomID !== 'string' || !roomID) return;
    if (cmd === RoomCommand.invoke) {
      await this.receiveInvite(param);
      return;
    }
    // Noted even if no session holds the room, since a cancel can arrive before its invitation.
    if (cmd === RoomCommand.ended || cmd === RoomCommand.cancel) this.endedRooms.add(roomID);
    const { result_text, started_at } = param;
    // The order matters. Without a text the room stays in `calledRooms`, so that a later result
    // message can still tell the outcome; with one, `delete` succeeds just once, so it is told
    // once. A call that had started is taken off the list without a word.
    if (result_text && calledRooms.delete(roomID) && !started_at) toast.info(result_text);
    if (this.p2p.roomID === roomID) await this.handleP2P(cmd, participant, param);
    if (this.group.getSnapshot().roomID === roomID) await this.handleGroup(cmd, participant, param);
  }

  /** The message that tells how a call went. It ends the call, if it came where the call is held. */
  async handleResult({ roomID, isAnswered, content }: RTCCallResultContent, channel: Channel): Promise<void> {
    // Comes before the chat is compared, so the caller hears of the outcome wherever the message
    // was written.
    if (calledRooms.delete(roomID) && !isAnswered) toast.info(content);
    const { roomID: groupRoom, channelID, channelType } = this.group.getSnapshot();
    // The chat that the held call belongs to, or false if neither session holds this room. In that
    // case the command below still goes out, and its effect is to mark the room as ended.
    const running =
      roomID === this.p2p.roomID
        ? new Channel(this.p2p.fromUID, ChannelTypePerson)
        : roomID === groupRoom && new Channel(channelID, channelType);
    if (!running || running.isEqual(channel)) {
      await this.handleCommand(RoomCommand.ended, { room_id: roomID });
    }
  }

  /**
   * Asks three times whether the line is free: at once, after waiting for the configuration, and
   * when the user starts the call. A call can come in during both of the waits.
   */
  async openGroupCallSelector(channel: Channel, callType: RTCCallType): Promise<void> {
    const busy = () => {
      if (isCallBusy()) showCallError(new Error(CALL_BUSY_TEXT));
      return isCallBusy();
    };
    if (busy()) return;
    // Taken before the dialog opens, and handed to the call view later, so it refers to what was
    // in use before the selection.
    const refocus = noteFocus();
    // A failure here goes to the caller, with no dialog opened. The limit counts the user too: in
    // a room for 6, five others can be chosen.
    const { room_max_count } = await this.api.requireEnabled();
    if (busy()) return;
    const name = im.channelManager.getChannelInfo(channel)?.title || '群聊音视频';
    const host = ZRApp.shared.baseContext;
    const close = () => host?.hideGlobalModal();
    // Not where calls are shown: one that comes meanwhile would take the place of what is chosen.
    host?.showGlobalModal({
      label: '选择通话成员',
      className: 'zr-conference-selection',
      width: 'fit-content',
      closable: false,
      onCancel: close,
      body: (
        <ConferenceMemberSelector
          channel={channel}
          callType={callType}
          maxSelected={room_max_count - 1}
          onCancel={close}
          onStart={async (uids) => {
            // If the line is busy by now, the dialog stays open with its selection, because
            // closing comes after this check.
            if (busy()) return;
            close();
            this.showConference(refocus);
            this.group.startOutgoing({ channel, uids, callType, name }).catch(showCallError);
          }}
        />
      ),
    });
  }

  private async receiveInvite(param: RoomParam): Promise<void> {
    const { channel_type: type, call_type: callType, inviter } = param;
    const roomID = param.room_id!;
    const { uid: ownUID } = ZRApp.loginInfo;
    const isPerson = type === ChannelTypePerson;
    const isKnownKind =
      (isPerson || type === ChannelTypeGroup) &&
      (callType === RTCCallType.Audio || callType === RTCCallType.Video);
    // These are dropped without a refusal. An own invitation in particular belongs to a call that
    // another device is making, and refusing it would disturb that call.
    if (!isKnownKind || !inviter || inviter === ownUID || this.endedRooms.has(roomID)) return;
    const { roomID: groupRoom } = this.group.getSnapshot();
    // The same invitation may come twice. Without this line the repetition would find the line
    // busy, and the call that is ringing would be refused.
    if ([this.p2p.roomID, groupRoom, this.pendingInvitation].includes(roomID)) return;

    // A refusal that fails is let go, as there is no call here that it could affect.
    const refuseAsBusy = () => this.api.refuse(roomID, 'busy').catch(ignore);
    if (isCallBusy() || this.pendingInvitation) {
      await refuseAsBusy();
      return;
    }
    // Set before the first wait, so an invitation that arrives during it already finds the line
    // taken.
    this.pendingInvitation = roomID;
    try {
      await this.api.requireEnabled();
      // The wait may have outlasted the login or the call itself, so both are checked again before
      // anything rings.
      if (ZRApp.loginInfo.uid !== ownUID || this.endedRooms.has(roomID)) return;
      // The user may have started a call of their own in the meantime.
      if (isCallBusy()) await refuseAsBusy();
      else if (isPerson) {
        // Nobody is called by themselves: then the record was written for the caller.
        const { channel_id: other } = param;
        // With `channel_id` "me" on the page of "me", the inviter is called back; with "friend",
        // that ID is used as it is.
        this.p2p.setupCall(other && other !== ownUID ? other : inviter, callType!, false, param);
        showP2PCallModal();
        showWindow(false);
      } else if (this.group.prepareIncoming(param)) {
        this.showConferenceInvite();
        showWindow(false);
      }
    } finally {
      // Runs on failure as well. If the ID stayed behind, all later invitations would be refused
      // as busy.
      if (this.pendingInvitation === roomID) this.pendingInvitation = '';
    }
  }

  private async handleP2P(cmd: string, participant: string, param: RoomParam): Promise<void> {
    const { p2p } = this;
    const roomID = param.room_id!;
    if (cmd === RoomCommand.joined) {
      // Distinguishes a call that still rings from one accepted on this device, whose own "joined"
      // comes back here too and must not close it.
      const ringsHere = !p2p.isCaller && p2p.status === P2PCallStatus.Calling;
      if (participant === ZRApp.loginInfo.uid && ringsHere) {
        showCallError(new Error(ANSWERED_ELSEWHERE_TEXT));
        await p2p.close();
      } else p2p.handleParticipantJoined(participant, param);
      return;
    }
    // With two people, a refusal or a hang-up by either one is the end of the room, so these are
    // remembered like "ended" and "cancel".
    this.endedRooms.add(roomID);
    // What a failed call sets off at the service comes back to this page, where the user still reads why.
    if (p2p.status !== P2PCallStatus.Hangup) await p2p.close();
  }

  private async handleGroup(cmd: string, participant: string, param: RoomParam): Promise<void> {
    const { group } = this;
    const { status } = group.getSnapshot();
    // A failed call keeps its text until the user closes it; news that its own clean-up causes
    // must not remove it.
    if (status === RTCRoomStatus.Error) return;
    const isOwn = participant === ZRApp.loginInfo.uid;
    const ringsHere = isOwn && status === RTCRoomStatus.Invited;
    // In a group one member's answer seldom decides for all. A refusal or hang-up by somebody else
    // touches that member alone, while "cancel", "ended" and an own hang-up from another device
    // end the call here.
    if (cmd === RoomCommand.joined) {
      if (ringsHere) {
        showCallError(new Error(ANSWERED_ELSEWHERE_TEXT));
        await this.endGroupCall();
      } else group.handleParticipantJoined(participant, param);
    } else if (cmd === RoomCommand.refuse) {
      // Declined on another device, it must not go on ringing on this one.
      if (ringsHere) await this.endGroupCall();
      else group.handleParticipantRefused(participant);
    } else if (cmd === RoomCommand.hangup && !isOwn) group.handleParticipantHangup(participant);
    else await this.endGroupCall();
  }

  /**
   * For ends that the service reported. The timer has to go as well, as it belongs to the
   * invitation that is now over.
   */
  private endGroupCall(): Promise<void> {
    clearTimeout(this.inviteTimer);
    return this.group.leave(false);
  }

  /**
   * Has to be called just before the session is started or accepted, in the same turn. The watch
   * that closes the view on idle is put off by a microtask; set at once, it would find an outgoing
   * call still idle and close the view straight away.
   */
  private showConference(refocus?: () => void): void {
    const hangUp = () => {
      // Whoever hangs up needs no message about the outcome. The room ID is read before leaving,
      // while the snapshot still names the room.
      calledRooms.delete(this.group.getSnapshot().roomID);
      this.group.leave().catch(showCallError);
    };
    showCallModal(<ConferenceCallView onHangup={hangUp} />, refocus);
    // The call begins after this step, and until then there is none.
    queueMicrotask(() => this.closeWithGroupCall());
  }

  private showConferenceInvite(): void {
    const { group } = this;
    const { roomID } = group.getSnapshot();
    clearTimeout(this.inviteTimer);
    // Declines for the user when the time to answer is over. The room ID was read beforehand, so a
    // timer that outlives its invitation cannot decline a later one, nor a call that is already
    // accepted.
    this.inviteTimer = setTimeout(() => {
      const room = group.getSnapshot();
      if (room.roomID !== roomID || room.status !== RTCRoomStatus.Invited) return;
      group.rejectIncoming('timeout').catch(showCallError);
    }, CallLimit.answer);
    showCallModal(
      <ConferenceInviteView
        manager={group}
        onAccept={() => {
          clearTimeout(this.inviteTimer);
          // Shows the call view before accepting, so that the start of the call, and an error in
          // it, has a view to appear in.
          this.showConference();
          group.acceptIncoming().catch(showCallError);
        }}
        onReject={() => {
          clearTimeout(this.inviteTimer);
          group.rejectIncoming().catch(showCallError);
        }}
      />,
    );
    // Needs no delay here: `prepareIncoming` has succeeded before this method is called, so the
    // session is no longer idle.
    this.closeWithGroupCall();
  }

  /**
   * Closes on idle alone. A call in the error state keeps its view, where the reason can be read.
   */
  private closeWithGroupCall(): void {
    const { group } = this;
    closeCallModalWhen(group, () => group.getSnapshot().status === RTCRoomStatus.Idle);
  }
}

/*
 * Shows a place's title and address, with a picture if the message has one, on a button that opens
 * a map page. `pageSettings.mapURL` rules the press: without it the button is disabled, and with
 * it `mapAddress` builds the page's address from it and the content.
 */
import { ZRApp } from '../../Service/ZRApp';
import { openPage } from '../../Utils/openPage';
import { pageSettings } from '../../Utils/pageSettings';
import type { LocationContent } from '../Contents/LocationContent';
import { MessageBase } from '../MessageBase';
import { MessageCell } from '../MessageCell';
import { mapAddress } from '../mapAddress';
import './cardCells.css';

export class LocationCell extends MessageCell {
  override render() {
    const { message, context } = this.props;
    // `img` may be missing, and then its box is left out too. Its `alt` is empty because the title
    // and address already say what it shows.
    const { title, address, img } = message.content as LocationContent;
    return (
      <MessageBase message={message} context={context} hiddeBubble>
        <button
          type="button"
          className="zr-message-location"
          disabled={!pageSettings.mapURL}
          onClick={this.openMap}
        >
          <span className="zr-message-location-content">
            <span className="zr-message-location-content-title">{title}</span>
            <span className="zr-message-location-content-address">{address}</span>
            {img && (
              <span className="zr-message-location-content-locationimg">
                <img
                  src={ZRApp.dataSource.commonDataSource.getFileURL(img)}
                  alt=""
                  loading="lazy"
                  decoding="async"
                />
              </span>
            )}
          </span>
        </button>
      </MessageBase>
    );
  }

  /**
   * Doesn't check `mapURL` itself: it relies on the disabled button to keep presses away.
   */
  private readonly openMap = () => {
    openPage(mapAddress(pageSettings.mapURL, this.props.message.content as LocationContent));
  };
}

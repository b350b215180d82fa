import { Menus } from '../../Service/Menus';
import { ZRApp } from '../../Service/ZRApp';
import { Icon, type IconName } from '../Look/Icon';
import { RouteAnchor } from './RouteAnchor';

/** A page over the whole width, by its entry in the sidebar and by its address. `open` puts it on the right stack. */
export function registerPage(
  id: string,
  title: string,
  icon: IconName,
  sort: number,
  open: () => void,
): void {
  const menu = () => {
    const entry = new Menus(id, `/${id}`, title, <Icon name={icon} />, <Icon name={icon} selected />, open);
    entry.isWide = true;
    return entry;
  };
  ZRApp.menus.register(id, menu, sort);
  ZRApp.route.register(`/${id}`, () => <RouteAnchor open={open} />);
}

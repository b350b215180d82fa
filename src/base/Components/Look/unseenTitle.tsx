/** The `title` of a kit dialog whose content brings its own head: names it for those who can't see that. */
export const unseenTitle = (name: string) => <span className="zr-visually-hidden">{name}</span>;

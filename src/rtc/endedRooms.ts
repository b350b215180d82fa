const MOST_ROOMS = 100;

/** Rooms that are known to be over: an invitation to one that comes late doesn't ring. */
export class EndedRooms {
  private readonly rooms = new Set<string>();

  add(roomID: string): void {
    this.rooms.add(roomID);
    if (this.rooms.size > MOST_ROOMS) this.rooms.delete(this.rooms.values().next().value!);
  }

  has(roomID: string): boolean {
    return this.rooms.has(roomID);
  }
}

import L from 'leaflet'
import 'leaflet/dist/leaflet.css'
import type { MapPoint, MapService } from './map-service.ts'

const START: MapPoint = { lng: 116.39748, lat: 39.908445 }
const NEAR = 17

/** What can be done with a map on the screen. */
export interface PlaceMap {
  /** Puts the one marker there, and brings it into view. */
  mark(point: MapPoint): void
  end(): void
}

/** A map that can be clicked. Without a service there are no streets on it, but every position is in its place. */
export function openMap(
  place: HTMLElement,
  { at, service, onClick }: { at?: MapPoint; service?: MapService; onClick(point: MapPoint): void },
): PlaceMap {
  const map = L.map(place, { attributionControl: false }).setView(at ?? START, NEAR)
  // Where the pictures of the service don't arrive, the grid is seen.
  drawn().addTo(map)
  if (service) L.tileLayer(service.tiles, { maxZoom: 20 }).addTo(map)

  let marker: L.CircleMarker | undefined
  function mark(point: MapPoint) {
    marker?.remove()
    marker = L.circleMarker(point, {
      radius: 8,
      weight: 3,
      color: '#fff',
      fillColor: '#c43535',
      fillOpacity: 1,
    }).addTo(map)
    if (!map.getBounds().contains(point)) map.setView(point)
  }
  if (at) mark(at)
  else if (service)
    map
      .locate({ enableHighAccuracy: true, timeout: 10_000 })
      .on('locationfound', ({ latlng }) => marker || map.setView(latlng, NEAR))
  map.on('click', ({ latlng }) => {
    const { lng, lat } = latlng.wrap()
    onClick({ lng: rounded(lng), lat: rounded(lat) })
  })
  const size = new ResizeObserver(() => map.invalidateSize())
  size.observe(place)
  return {
    mark,
    end() {
      size.disconnect()
      map.remove()
    },
  }
}
/** To a tenth of a metre. */
const rounded = (degrees: number) => Math.round(degrees * 1e6) / 1e6

const LINES = 4
/** A grid with its degrees. */
function drawn() {
  const Grid = L.GridLayer.extend({
    createTile(this: L.GridLayer, tile: L.Coords) {
      const { x: width, y: height } = this.getTileSize()
      const canvas = Object.assign(document.createElement('canvas'), { width, height })
      const pen = canvas.getContext('2d')
      if (!pen) return canvas
      pen.fillStyle = '#f1f4f3'
      pen.fillRect(0, 0, width, height)
      pen.strokeStyle = '#dbe2e0'
      for (let line = 0; line < LINES; line++) {
        const at = (line * width) / LINES + 0.5
        pen.lineWidth = line ? 1 : 2
        pen.beginPath()
        pen.moveTo(at, 0)
        pen.lineTo(at, height)
        pen.moveTo(0, at)
        pen.lineTo(width, at)
        pen.stroke()
      }
      const corner = L.CRS.EPSG3857.pointToLatLng(L.point(tile.x * width, tile.y * height), tile.z)
      pen.fillStyle = '#5f6d6a'
      pen.font = '11px sans-serif'
      pen.fillText(`${corner.lng.toFixed(4)}, ${corner.lat.toFixed(4)}`, 6, 14)
      return canvas
    },
  }) as unknown as new (options?: L.GridLayerOptions) => L.GridLayer
  return new Grid({ maxZoom: 20 })
}

import { expect, it } from 'vitest'
import { regionNames, regionsIn } from './regions.ts'

it.each([
  ['浙江省杭州市西湖区', ['浙江省', '杭州市', '西湖区']],
  ['浙江 杭州', ['浙江省', '杭州市']],
  ['北京市/朝阳区', ['北京市', '北京市', '朝阳区']],
  ['上海', ['上海市', '上海市']],
  ['重庆市重庆市城口县', ['重庆市', '重庆市', '城口县']],
  ['湖北省仙桃市', ['湖北省', '省直辖县级行政区划', '仙桃市']],
  ['', []],
  ['火星', undefined],
  ['浙江省深圳市', undefined],
])('finds the place that “%s” means', (text, place) => {
  const codes = regionsIn(text)
  expect(codes && regionNames(codes)).toEqual(place)
  expect(codes && regionsIn(regionNames(codes).join(''))).toEqual(codes)
})

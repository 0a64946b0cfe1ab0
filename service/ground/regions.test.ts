/*
 * Reads written Chinese places into region codes and compares the names of those codes, then joins
 * the names and reads them again, which must give the same codes.
 */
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
  ['江苏省苏州市', ['江苏省', '苏州市']],
  ['山东', ['山东省']],
  ['苏州', ['江苏省', '苏州市']],
  ['吉林市', ['吉林省', '吉林市']],
  ['浙江省义乌市', ['浙江省', '金华市', '义乌市']],
  ['广西南宁', ['广西壮族自治区', '南宁市']],
  ['内蒙古赤峰市', ['内蒙古自治区', '赤峰市']],
  ['吉林延边州延吉', ['吉林省', '延边朝鲜族自治州', '延吉市']],
  ['香港', ['香港特别行政区']],
  ['鼓楼区', undefined],
  ['火星', undefined],
  ['浙江省深圳市', undefined],
])('finds the place that “%s” means', (text, place) => {
  // `&&` lets `undefined` through both checks; empty text gives `[]`, which is truthy and goes the
  // whole way.
  const codes = regionsIn(text)
  expect(codes && regionNames(codes)).toEqual(place)
  expect(codes && regionsIn(regionNames(codes).join(''))).toEqual(codes)
})
